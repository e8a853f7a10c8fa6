#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/value_control.h"
#include "engine/scene/cameras/camera.h"

namespace QV {

struct CCameraValues {
  using Target = CCamera;

  CVector3<float> EyeUpRotData;  // the camera's WorldEyeUp
  float FocalDistance = 0;
  float FocalRange = 0;
  float Blurness = 0;
  EDofEffect DofEffect = EDofEffect::DOF_None;
  float FrustumFov = 1;

  static auto Fields(CCamera& camera) {
    return std::tie(camera.FocalDistance, camera.FocalRange, camera.Blurness, camera.DofEffect,
                    camera.FrustumFov, camera.VolumeL, camera.VolumeR, camera.VolumeT, camera.VolumeB);
  }
  static CCameraValues Of(const CCamera& camera);
  void WriteTo(CCamera& camera) const;
  bool operator==(const CCameraValues&) const = default;
};

// The base of the controls that animate the lens of a camera.
class CCameraDataControl
    : public Stored<CCameraDataControl, CValueControl<CCameraValues, PassValues::ByAssignment>,
                    "CCameraDataControl", 2, 0> {
 public:
  void TransferFields(Record&) override {}
  void DescribeFields(CMemberVisitor& visitor) override;
};

// Takes a camera's depth of field, field of view and view volume from key to key; what has no keys stays as
// the camera has it. Only the view volume follows the Frequency, and is written as it is evaluated.
class CCameraControl : public Stored<CCameraControl, CCameraDataControl, "CCameraControl", 2, 4> {
 public:
  struct CDofKey : StoredKey<CDofKey, CTransitionKey, "CCameraControl", "CDofKey"> {
    float FocalDistance = 0;
    float FocalRange = 0;
    float Blurness = 0;
    EDofEffect DofEffect = EDofEffect::DOF_None;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  struct CFovKey : StoredKey<CFovKey, CTransitionKey, "CCameraControl", "CFovKey"> {
    float FrustumFov = 0;

    static void ForEachField(auto visit) { visit(u"FrustumFov", &CFovKey::FrustumFov); }
  };

  struct CCameraViewVolKey
      : StoredKey<CCameraViewVolKey, CTransitionKey, "CCameraControl", "CCameraViewVolKey"> {
    float VolumeLeft = 0;
    float VolumeRight = 0;
    float VolumeTop = 0;
    float VolumeBottom = 0;

    static void ForEachField(auto visit) {
      visit(u"VolumeLeft", &CCameraViewVolKey::VolumeLeft);
      visit(u"VolumeRight", &CCameraViewVolKey::VolumeRight);
      visit(u"VolumeTop", &CCameraViewVolKey::VolumeTop);
      visit(u"VolumeBottom", &CCameraViewVolKey::VolumeBottom);
    }
  };

  std::vector<CDofKey> DofKeys;  // all in the order of their times
  std::vector<CFovKey> FovKeys;
  std::vector<CCameraViewVolKey> ViewVolKeys;
  uint32_t LastDofIndex = 0;
  uint32_t LastFovIndex = 0;
  uint32_t LastViewVolIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Time GetEndTime() const override { return GetLatestKeyTime(DofKeys, FovKeys, ViewVolKeys); }

 protected:
  void WriteValues(CCamera& camera) override;  // all but EyeUpRotData, which no key moves

 private:
  void TransferRecords(Record& record);
  void TransferColumns(Record& record);
};

}  // namespace QV
