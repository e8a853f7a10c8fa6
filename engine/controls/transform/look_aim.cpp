#include "engine/controls/transform/look_aim.h"

#include <cmath>

#include "engine/core/math/rounding.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

Vector Normalized(Vector v) {
  v.Normalize();
  return v;
}

// 0 where one of the two has no length.
float AngleBetween(const Vector& a, const Vector& b) {
  const float lengths = a.Length() * b.Length();
  return lengths == 0 ? 0 : SafeAcos(a.Dot(b) / lengths);
}

bool AreParallel(const Vector& a, const Vector& b) {
  const float angle = AngleBetween(a, b);
  return angle < ZERO_TOLERANCE || angle > PI - ZERO_TOLERANCE;
}

// The turn about an axis from one direction to another, as far as the limit of its side allows.
CQuaternion LimitedTurn(const Vector& from, const Vector& to, const Vector& axis, float positiveLimit,
                        float negativeLimit) {
  const float limit = axis.Dot(from.Cross(to)) > 0 ? positiveLimit : -negativeLimit;
  if (std::abs(limit) < AngleBetween(from, to)) return CQuaternion::MakeRotationAxis(axis, limit);
  return QuaternionFromVectors(from, to, axis);
}

}  // namespace

CQuaternion AimAboutAxis(const CLookAim& aim, const CMatrix3& rotation, const Vector& direction,
                         const Vector& axis) {
  const Vector look = MultiplyVector3Matrix3(aim.LookDir, rotation);
  const Vector side =
      Normalized(AreParallel(look, axis) ? MultiplyVector3Matrix3(aim.LookDir.Cross(aim.UpDir), rotation)
                                         : look.Cross(axis));
  const Vector newSide = AreParallel(direction, axis) ? side : Normalized(direction.Cross(axis));
  const Vector turnedLook =
      MultiplyVector3Matrix3(look, QuaternionFromVectors(side, newSide, axis).ToMatrix3());

  const CQuaternion heading = LimitedTurn(side, newSide, axis, aim.LeftConstriant, aim.RightConstriant);
  const CQuaternion pitch = LimitedTurn(turnedLook, direction, newSide, aim.UpConstriant, aim.DownConstriant);
  const CQuaternion turn = MultiplyQuaternion(pitch, heading);
  return MultiplyQuaternion(QuaternionSlerp(CQuaternion::IDENTITY, turn, aim.Weight), aim.Offset);
}

CQuaternion AimWithUp(const CLookAim& aim, const CMatrix3& rotation, Vector direction, const Vector& up) {
  if (aim.LookDir == -Vector::UNIT_Z) direction = -direction;
  const Vector z = Normalized(rotation.Row(2) * (1 - aim.Weight) + direction * aim.Weight);
  const Vector x = Normalized(up.Cross(z));
  CMatrix3 aimed;
  aimed.SetRow(0, x);
  aimed.SetRow(1, Normalized(z.Cross(x)));
  aimed.SetRow(2, z);

  const Vector ahead = rotation.Row(0).Cross(rotation.Row(1));
  const float excess = AngleBetween(ahead, z) - aim.LeftConstriant;
  if (excess > 0 && aim.UpConstriant > 0) {
    const float back = z.Cross(ahead).Dot(up) >= 0 ? excess : -excess;
    aimed = MultiplyMatrix3(aimed, Matrix3FromAxisAngle(up, back));
  }
  aimed = MultiplyMatrix3(aim.Offset.ToMatrix3(), aimed);
  return QuaternionFromMatrix3(MultiplyMatrix3(InverseMatrix3(rotation), aimed));
}

}  // namespace QV
