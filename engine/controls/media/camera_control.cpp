#include "engine/controls/media/camera_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

CCameraValues CCameraValues::Of(const CCamera& camera) {
  return {camera.WorldEyeUp, camera.FocalDistance, camera.FocalRange,
          camera.Blurness,   camera.DofEffect,     camera.FrustumFov};
}

void CCameraValues::WriteTo(CCamera& camera) const {
  camera.WorldEyeUp = EyeUpRotData;
  camera.FocalDistance = FocalDistance;
  camera.FocalRange = FocalRange;
  camera.Blurness = Blurness;
  camera.DofEffect = DofEffect;
  camera.FrustumFov = FrustumFov;
}

void CCameraDataControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"EyeUpRotData", &Values.EyeUpRotData);
  visitor.Member(u"FocalDistance", &Values.FocalDistance);
  visitor.Member(u"FocalRange", &Values.FocalRange);
  visitor.Member(u"Blurness", &Values.Blurness);
  visitor.EnumMember(u"DofEffect", Values.DofEffect, DOF_EFFECT_NAMES);
  visitor.Member(u"FrustumFov", &Values.FrustumFov);
}

void CCameraControl::CDofKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(DofEffect);
  record.Value(FocalDistance);
  record.Value(FocalRange);
  record.Value(Blurness);
}

void CCameraControl::CDofKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"FocalDistance", &FocalDistance);
  visitor.Member(u"FocalRange", &FocalRange);
  visitor.Member(u"Blurness", &Blurness);
  visitor.EnumMember(u"DofEffect", DofEffect, DOF_EFFECT_NAMES);
  CTransitionKey::DescribeMembers(visitor);
}

void CCameraControl::TransferFields(Record& record) {
  if (!record.Since(2, 2)) return TransferColumns(record);
  if (!record.Since(2, 4)) return TransferRecords(record);
  record.Keys(DofKeys);
  record.Keys(FovKeys);
  record.Keys(ViewVolKeys);
}

void CCameraControl::TransferRecords(Record& record) {
  KeyColumns dof(record, DofKeys);
  dof.Times(2, 4);
  dof.Records(20, [&record](CDofKey& key) {
    record.Value(key.FocalDistance);
    record.Value(key.FocalRange);
    record.Value(key.Blurness);
    record.Value(key.DofEffect);
    record.Value(key.TransitionType);
  });
  KeyColumns fov(record, FovKeys);
  fov.Times(2, 4);
  fov.Records(8, [&record](CFovKey& key) {
    record.Value(key.FrustumFov);
    record.Value(key.TransitionType);
  });
  if (!record.Since(2, 3)) return;
  KeyColumns volume(record, ViewVolKeys);
  volume.Times(2, 4);
  volume.Records(20, [&record](CCameraViewVolKey& key) {
    key.TransferFields(record);
    record.Value(key.TransitionType);
  });
}

void CCameraControl::TransferColumns(Record& record) {
  KeyColumns dof(record, DofKeys);
  if (!record.Since(2, 0)) dof.Skip<CVector3<float>>();
  if (!record.Since(2, 1)) return dof.Skip<float>();
  dof.Times(2, 4);
  dof.Value(&CDofKey::FocalDistance);
  dof.Value(&CDofKey::FocalRange);
  dof.Value(&CDofKey::Blurness);
  dof.Value(&CDofKey::DofEffect);
  KeyColumns fov(record, FovKeys);
  fov.Times(2, 4);
  fov.Value(&CFovKey::FrustumFov);
}

void CCameraControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"CCameraControl Dof Data", u"LastDofIndex", LastDofIndex, DofKeys);
  DescribeKeyGroup(visitor, u"CCameraControl Fov Data", u"LastFovIndex", LastFovIndex, FovKeys);
  DescribeKeyGroup(visitor, u"CCameraControl Orhtographic Camera View Volume Data", u"LastViewVolIndex",
                   LastViewVolIndex, ViewVolKeys);
  CCameraDataControl::DescribeMembers(visitor);
}

Result CCameraControl::ApplyControls(Time time) {
  CCamera* camera = GetTarget();
  if (!camera) return QV_E_INVALIDARG;
  if (!Active) return QV_S_FALSE;
  SetValues(CCameraValues::Of(*camera));
  if (const auto keys = FindKeysAround(time, DofKeys, LastDofIndex)) {
    const float eased = keys.Eased();
    Values.FocalDistance = keys.Between(&CDofKey::FocalDistance, eased);
    Values.FocalRange = keys.Between(&CDofKey::FocalRange, eased);
    Values.Blurness = keys.Between(&CDofKey::Blurness, eased);
    Values.DofEffect = keys.Previous->DofEffect;
  }
  if (const auto keys = FindKeysAround(time, FovKeys, LastFovIndex))
    Values.FrustumFov = keys.Between(&CFovKey::FrustumFov, keys.Eased());
  if (const auto keys = FindKeysAround(ScaleTime(time), ViewVolKeys, LastViewVolIndex)) {
    const ShownValues<CCameraValues> shown(*camera);
    const float eased = keys.Eased();
    camera->VolumeL = keys.Between(&CCameraViewVolKey::VolumeLeft, eased);
    camera->VolumeR = keys.Between(&CCameraViewVolKey::VolumeRight, eased);
    camera->VolumeT = keys.Between(&CCameraViewVolKey::VolumeTop, eased);
    camera->VolumeB = keys.Between(&CCameraViewVolKey::VolumeBottom, eased);
  }
  return QV_S_OK;
}

void CCameraControl::WriteValues(CCamera& camera) {
  const CVector3<float> eyeUp = camera.WorldEyeUp;
  CCameraDataControl::WriteValues(camera);
  camera.WorldEyeUp = eyeUp;
}

}  // namespace QV
