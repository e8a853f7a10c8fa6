/*
 * Turns axes, matrices and directions into quaternions. The direction functions take the angle
 * from a dot product and the axis from a cross product, then hand both to MakeRotationAxis.
 */
#include "engine/core/math/quaternion.h"

#include "engine/core/math/angle.h"
#include "engine/core/math/rounding.h"

namespace QV {

CQuaternion CQuaternion::MakeRotationAxis(const CVector3<float>& axis, float angle) {
  const auto [x, y, z, w] = PlatformMath::RotationAxis({axis.x, axis.y, axis.z}, angle);
  return {x, y, z, w};
}

CQuaternion QuaternionFromMatrix3(const CMatrix3& rotation) {
  const auto [x, y, z, w] = PlatformMath::RotationMatrix(rotation.m);
  return {x, y, z, w};
}

CQuaternion QuaternionFromVectors(const CVector3<float>& from, const CVector3<float>& to,
                                  const CVector3<float>& fallbackAxis) {
  const float angle = SafeAcos(to.Dot(from));
  // Near 0 or PI the cross product shrinks to nothing and names no axis. From X to -X this makes a
  // half turn about the fallback.
  if (angle < ZERO_TOLERANCE || angle > PI - ZERO_TOLERANCE) {
    return CQuaternion::MakeRotationAxis(fallbackAxis, angle);
  }
  return CQuaternion::MakeRotationAxis(from.Cross(to), angle);
}

CQuaternion RotationFromAxisZ(CVector3<float> direction) {
  using Vector = CVector3<float>;
  direction.Normalize();
  const float angle = SafeAcos(direction.z);
  const bool parallel = angle < 0.01f || angle > 3.14;
  // For (1, 0, 0) the angle is PI / 2 and the axis Z x X = Y.
  return CQuaternion::MakeRotationAxis(parallel ? Vector::UNIT_X : Vector::UNIT_Z.Cross(direction), angle);
}

CQuaternion FlatDirectionToRotation(const CVector3<float>& direction, const CQuaternion& extra, int axisIndex,
                                    bool useExtra) {
  using Vector = CVector3<float>;
  Vector heading{direction.x, direction.y, 0};
  heading.Normalize();
  CQuaternion rotation = QuaternionFromVectors(Vector::UNIT_X, heading, Vector::UNIT_Z);
  if (useExtra) rotation = MultiplyQuaternion(rotation, extra);
  // The right operand turns first: the path axis, then the extra rotation, then the heading. A
  // negative axisIndex becomes a huge size_t and so picks the identity.
  return MultiplyQuaternion(rotation, PathAxisRotation(axisIndex));
}

}  // namespace QV
