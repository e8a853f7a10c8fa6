#include "engine/controls/transform/camera_keyframe_control.h"

#include <optional>

#include "engine/core/math/angle.h"
#include "engine/core/math/rounding.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/cameras/camera.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

Vector ViewDirection(const CQuaternion& rotation) {
  Vector direction = -rotation.ToMatrix3().Row(2);
  direction.Normalize();
  return direction;
}

// The view turned round, with its up side still up.
CQuaternion LookBack(const CQuaternion& rotation) {
  const Vector direction = ViewDirection(rotation);
  const float angle = SafeAcos(direction.z);
  const bool isVertical = angle < ZERO_TOLERANCE || angle > PI - ZERO_TOLERANCE;
  const Vector up = direction.Cross(direction.Cross(isVertical ? Vector::UNIT_X : Vector::UNIT_Z));
  return MultiplyQuaternion(CQuaternion::MakeRotationAxis(up, PI), rotation);
}

struct LookPoints {
  Vector A, B;
};

// The points where two views come closest to each other; none when they are parallel or meet behind a camera.
std::optional<LookPoints> FindLookPoints(const CRts& a, const CRts& b) {
  const Vector viewA = ViewDirection(a.Rotate), viewB = ViewDirection(b.Rotate);
  const Vector way = b.Translate - a.Translate;
  const float lengthA = viewA.Dot(viewA), lengthB = viewB.Dot(viewB), cosine = viewA.Dot(viewB);
  const float spread = lengthA * lengthB - cosine * cosine;
  if (spread < ZERO_TOLERANCE) return {};
  const float reachA = (way.Dot(viewA) * lengthB - cosine * way.Dot(viewB)) / spread;
  const float reachB = (cosine * way.Dot(viewA) - lengthA * way.Dot(viewB)) / spread;
  if (reachA < 0 || reachB < 0) return {};
  return LookPoints{a.Translate + viewA * reachA, b.Translate + viewB * reachB};
}

// The eye on its way from one view to another, around the point at which both look.
std::optional<CCameraEye> SwingEye(const CRts& a, const CRts& b, float t) {
  const auto points = FindLookPoints(a, b);
  if (!points) return {};
  const float distanceA = (a.Translate - points->A).Length(), distanceB = (b.Translate - points->B).Length();
  const Vector toPoint = -ViewDirection(QuaternionSlerp(LookBack(a.Rotate), LookBack(b.Rotate), t));
  CCameraEye eye;
  eye.EyeLocation =
      LerpVector3(points->A, points->B, t) - toPoint * (distanceA + (distanceB - distanceA) * t);
  eye.EyeTarget = toPoint;
  eye.EyeUp = toPoint.Cross(Vector::UNIT_Z).Cross(toPoint);
  return eye;
}

}  // namespace

void CCameraKeyframeControl::TransferFields(Record& record) {
  if (record.Since(2, 1)) record.Value(Smooth);
}

void CCameraKeyframeControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Smooth", &Smooth);
}

CRts CCameraKeyframeControl::InterpolateKeys(Time time) {
  const auto keys = FindKeysAround(time, RtsKeys, LastIndex);
  if (!keys) return CRts::IDENTITY;
  const float weight = keys.Eased();
  if (Smooth && weight > 0) {
    const auto eye = SwingEye(*keys.Previous, *keys.Next, weight);
    const auto* camera = GetTargetAs<const CCamera>();
    if (eye && camera) return CameraEyeToRts(*camera, eye->EyeLocation, eye->EyeTarget, eye->EyeUp);
  }
  CRts view = InterpolateRts(*keys.Previous, *keys.Next, weight);
  view.Scale = Vector::ONE;
  view.Stretch = CQuaternion::IDENTITY;
  return view;
}

}  // namespace QV
