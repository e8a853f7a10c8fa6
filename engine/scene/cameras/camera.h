#pragma once

#include <array>
#include <vector>

#include "engine/core/spatial/spatial.h"

namespace QV {

// What a camera can look at.
class CCameraTarget : public Stored<CCameraTarget, CSpatial, "CCameraTarget", 2, 0> {
 public:
  void TransferFields(Record&) override {}
  Result ComputeBoundingBox() override { return QV_S_FALSE; }
};

enum class EDofEffect : int32_t { DOF_None, DOF_Gauss, DOF_CoC, DOF_Hybrid };
inline constexpr std::array DOF_EFFECT_NAMES{u"DOF_None", u"DOF_Gauss", u"DOF_CoC", u"DOF_Hybrid"};

// From where a camera looks, in its own space.
struct CCameraEye {
  CVector3<float> EyeLocation;
  CVector3<float> EyeUp{0, 1, 0};
  CVector3<float> EyeTarget{0, 0, -1};  // a direction
};

// A view of the scene. Every update turns its eye into world values, which the host draws from. A Target
// gives the direction alone: as Z is up, the camera lies on its side unless EyeUp is {0, 0, 1}.
class CCamera : public Stored<CCamera, CSpatial, "CCamera", 2, 2>, public CCameraEye {
 public:
  float VolumeL = -100;
  float VolumeR = 100;
  float VolumeT = -100;
  float VolumeB = 100;
  float FrustumN = 1;
  float FrustumF = 2;    // the camera sees no further
  float FrustumFov = 1;  // in radians
  CVector3<float> WorldEyeLocation;
  CVector3<float> WorldEyeUp{0, 1, 0};
  CVector3<float> WorldEyeDirection{0, 0, -1};
  bool Perspective = true;
  bool FreeMode = true;       // looks along EyeTarget, not at Target
  CPointer<CSpatial> Target;  // usually a CCameraTarget
  float FocalDistance = 0;
  float FocalRange = 1000;
  float Blurness = 1;
  EDofEffect DofEffect = EDofEffect::DOF_None;
  bool Lock = false;
  Personal<bool> Update;  // set by a control that has computed the world values itself

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result SetCameraTarget(CSpatial* target) { return SetPart(Target, target); }

  Result UpdateControls(Time time) override;
  Result CollectObjects(std::vector<CSpatial*>& objects) override;
  Result ComputeBoundingBox() override;
  Result GetDataUpdateDepthWithParent(Time time, DepthCounter& depth) override;  // above that of the target

 private:
  void UpdateWorldEye();
};

// The transform that a camera key needs for an eye: the rotation takes the eye's direction to the axis and
// its up vector to `up`, as far as the two allow it, and the translation is the offset less the turned
// location.
[[nodiscard]] CRts CameraEyeToRts(const CCameraEye& eye, const CVector3<float>& offset,
                                  const CVector3<float>& axis, const CVector3<float>& up);

}  // namespace QV
