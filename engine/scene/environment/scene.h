#pragma once

#include <array>
#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/core/math/vector.h"

namespace QV {

enum class EGlareType : int32_t {
  GT_Disable,
  GT_Camera,
  GT_CheapLens,
  GT_CrossScreen,
  GT_CrossScreen_Spectral,
  GT_SnowCross,
  GT_SnowCross_Spectral,
  GT_SunnyCross,
  GT_SunnyCross_Spectral,
  GT_CineCam_VerticalSlits,
  GT_CineCam_HorizontalSlits
};

inline constexpr std::array GLARE_TYPE_NAMES{u"GT_Disable",
                                             u"GT_Camera",
                                             u"GT_CheapLens",
                                             u"GT_CrossScreen",
                                             u"GT_CrossScreen_Spectral",
                                             u"GT_SnowCross",
                                             u"GT_SnowCross_Spectral",
                                             u"GT_SunnyCross",
                                             u"GT_SunnyCross_Spectral",
                                             u"GT_CineCam_VerticalSlits",
                                             u"GT_CineCam_HorizontalSlits"};

enum class EToonEdgeColor : int32_t { EC_Silhouette, EC_Texture };

// What holds for a scene as a whole: how the host lights, blurs and outlines it. Objects of any class can be
// attached.
class CScene : public Stored<CScene, CTamor, "CScene", 2, 6> {
 public:
  std::array<CPointer<CBase>, 8> AttachedObjects;
  CVector3<float> AmbientColor;
  CColor BackgroundColor;

  bool FogEnable = false;
  CVector3<float> FogColor;
  CVector3<float> FogDistance{0, 6000, 6000};
  float Glowness = 0.5f;

  bool HDREnable = false;
  float HDRBrightThreshold = 0.5f;
  float HDRBloomScale = 1;
  bool HDRToneEnable = true;
  float HDRGaussianScalar = 1;
  float HDRExposure = 1;
  float HDRAdaptSpeed = 1;
  EGlareType HDRGlareType = EGlareType::GT_Disable;
  float HDRGlareScale = 1;

  bool SSAOEnable = false;
  float SSAOQuality = 3;
  float SSAORadius = 1.5f;
  Unassigned<float> BlurRadius = 7;  // not stored, like CombineSSAOEnable
  float SSAOContrast = 0.06f;
  Unassigned<bool> CombineSSAOEnable = true;

  bool ToonEnable = false;
  bool ToonInterSectionLine = false;
  EToonEdgeColor ToonEdgeColor = EToonEdgeColor::EC_Silhouette;
  float ToonEdgeWidth = 1;
  float ToonEdgeIntensity = 0.8f;
  float ToonNormalThreshold = 0.5f;
  int32_t ToonNormalSensitivity = 1;
  std::vector<float> ToonLevel{0.0f, 0.4f, 0.8f, 1.0f};
  CVector3<float> ToonSilhouetteColor;
  CVector3<float> ToonLightedColor{1, 1, 1};
  CVector3<float> ToonShadedColor{0.25f, 0.25f, 0.25f};

  bool NprEnable = false;
  float PaintWeight = 3;
  std::vector<CPointer<CBase>> MoreAttachedObjects;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // Puts an object into one of the eight slots; null is refused.
  Result SetAttachedObject(size_t slot, CBase* object);

 private:
  void TransferHdr(Record& record);
  void TransferSsaoAndToon(Record& record);
  void DescribeHdr(CMemberVisitor& visitor);
  void DescribeSsao(CMemberVisitor& visitor);
  void DescribeToon(CMemberVisitor& visitor);
};

}  // namespace QV
