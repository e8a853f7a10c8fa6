#include "engine/scene/cameras/camera.h"

#include <cmath>
#include <limits>
#include <new>

#include "engine/core/math/angle.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/scene/world_direction.h"

namespace QV {

void CCamera::TransferFields(Record& record) {
  record.Value(FrustumN);
  record.Value(FrustumF);
  record.Value(FrustumFov);
  record.Value(VolumeL);
  record.Value(VolumeR);
  record.Value(VolumeT);
  record.Value(VolumeB);
  record.Value(EyeLocation);
  record.Value(EyeUp);
  record.Value(EyeTarget);
  record.Value(Perspective);
  record.Value(FreeMode);
  if (record.Since(2, 2)) record.Value(Lock);
  record.Link(Target, record.Since(2, 1));
  if (!record.Since(2, 0)) return;
  record.Value(FocalDistance);
  record.Value(FocalRange);
  record.Value(Blurness);
  record.Value(DofEffect);
}

void CCamera::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Own(Target, Parts::SharedByCopy);
}

void CCamera::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"FrustumN", &FrustumN);
  visitor.Member(u"FrustumF", &FrustumF);
  visitor.Member(u"FrustumFov", &FrustumFov);
  visitor.Member(u"VolumeL", &VolumeL);
  visitor.Member(u"VolumeR", &VolumeR);
  visitor.Member(u"VolumeT", &VolumeT);
  visitor.Member(u"VolumeB", &VolumeB);
  visitor.Member(u"EyeLocation", &EyeLocation);
  visitor.Member(u"EyeUp", &EyeUp);
  visitor.Member(u"EyeTarget", &EyeTarget);
  visitor.Member(u"WorldEyeLocation", &WorldEyeLocation);
  visitor.Member(u"WorldEyeUp", &WorldEyeUp);
  visitor.Member(u"WorldEyeDirection", &WorldEyeDirection);
  visitor.Member(u"Perspective", &Perspective);
  visitor.Member(u"FreeMode", &FreeMode);
  visitor.Member(u"Lock", &Lock);
  visitor.Member(u"Update", &Update);
  visitor.Member(u"FocalDistance", &FocalDistance);
  visitor.Member(u"FocalRange", &FocalRange);
  visitor.Member(u"Blurness", &Blurness);
  visitor.EnumMember(u"DofEffect", DofEffect, DOF_EFFECT_NAMES);
}

Result CCamera::UpdateControls(Time time) {
  Update = false;
  if (const Result result = CSpatial::UpdateControls(time); result.Failed()) return result;
  if (!Update) UpdateWorldEye();
  return QV_S_OK;
}

void CCamera::UpdateWorldEye() {
  WorldEyeLocation = Vec3TransformCoord(EyeLocation, WorldMatrix);
  WorldEyeUp = DirectionToWorld(EyeUp, WorldMatrix);
  if (FreeMode || !Target) {
    WorldEyeDirection = DirectionToWorld(EyeTarget, WorldMatrix);
  } else {
    WorldEyeDirection = Target->WorldMatrix.Translation() - WorldEyeLocation;
    WorldEyeDirection.Normalize();
  }
}

Result CCamera::CollectObjects(std::vector<CSpatial*>& objects) try {
  objects.push_back(this);
  return Target ? Target->CollectObjects(objects) : QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CCamera::ComputeBoundingBox() {
  WorldBound.Centre = WorldMatrix.Translation();
  return QV_S_OK;
}

Result CCamera::GetDataUpdateDepthWithParent(Time time, DepthCounter& depth) {
  const Result result = ComputeDataUpdateDepth(time, depth);
  return result.Failed() || !Target ? result : Target->RaiseDataUpdateDepthWithParent(time, depth);
}

namespace {

// A vector without a length counts as parallel to any other.
float CosineBetween(const CVector3<float>& a, const CVector3<float>& b) {
  const float lengths = a.Length() * b.Length();
  return lengths == 0 ? 1.0f : a.Dot(b) / lengths;
}

// The rotation that takes one direction to another; about the fallback where they are parallel or opposite.
CMatrix3 RotationBetween(const CVector3<float>& from, const CVector3<float>& to,
                         const CVector3<float>& fallbackAxis) {
  const float cosine = CosineBetween(from, to);
  const bool parallel = 1.0f - std::abs(cosine) < 10 * std::numeric_limits<float>::epsilon();
  CVector3<float> axis = parallel ? fallbackAxis : from.Cross(to);
  axis.Normalize();
  return Matrix3FromAxisAngle(axis, SafeAcos(cosine));
}

}  // namespace

CRts CameraEyeToRts(const CCameraEye& eye, const CVector3<float>& offset, const CVector3<float>& axis,
                    const CVector3<float>& up) {
  CMatrix3 rotation = RotationBetween(eye.EyeTarget, axis, eye.EyeUp);
  rotation =
      MultiplyMatrix3(rotation, RotationBetween(MultiplyVector3Matrix3(eye.EyeUp, rotation), up, axis));
  CRts rts;
  rts.Rotate = QuaternionFromMatrix3(rotation);
  rts.Translate = MultiplyVector3Matrix3(-eye.EyeLocation, rotation) + offset;
  return rts;
}

}  // namespace QV
