#include "engine/scene/environment/scene.h"

#include <span>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CScene::TransferFields(Record& record) {
  for (CPointer<CBase>& object : std::span(AttachedObjects).first(record.Since(2, 1) ? 7 : 6))
    record.Link(object, record.Since(2, 3));
  record.Value(AmbientColor);
  record.Value(BackgroundColor);
  record.Value(FogEnable);
  record.Value(FogColor);
  record.Value(FogDistance);
  record.Value(Glowness);
  if (record.Since(2, 2)) {
    TransferHdr(record);
    record.Link(AttachedObjects[7]);  // wide at once, before the others
  }
  if (record.Since(2, 4)) TransferSsaoAndToon(record);
  if (record.Since(2, 5)) record.Links(MoreAttachedObjects);
  if (record.Since(2, 6)) record.Value(ToonInterSectionLine);
}

void CScene::TransferHdr(Record& record) {
  record.Value(HDREnable);
  record.Value(HDRBrightThreshold);
  record.Value(HDRBloomScale);
  record.Value(HDRToneEnable);
  record.Value(HDRGaussianScalar);
  record.Value(HDRExposure);
  record.Value(HDRAdaptSpeed);
  record.Value(HDRGlareScale);
  record.Value(HDRGlareType);
}

void CScene::TransferSsaoAndToon(Record& record) {
  record.Value(SSAOEnable);
  record.Value(SSAOQuality);
  record.Value(SSAORadius);
  record.Value(SSAOContrast);
  record.Value(ToonEnable);
  record.Value(ToonEdgeColor);
  record.Value(ToonEdgeWidth);
  record.Array(ToonLevel);
  record.Value(ToonSilhouetteColor);
  record.Value(ToonLightedColor);
  record.Value(ToonShadedColor);
  record.Value(ToonEdgeIntensity);
  record.Value(ToonNormalThreshold);
  record.Value(ToonNormalSensitivity);
  record.Value(NprEnable);
  record.Value(PaintWeight);
}

void CScene::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  for (CPointer<CBase>& object : AttachedObjects) parts.Own(object, Parts::SharedByCopy);
  parts.Own(MoreAttachedObjects);
}

void CScene::DescribeFields(CMemberVisitor& visitor) {
  visitor.ColorMember(u"AmbientColor", AmbientColor);
  visitor.Member(u"BackgroundColor", &BackgroundColor);
  visitor.Member(u"FogEnable", &FogEnable);
  visitor.ColorMember(u"FogColor", FogColor);
  visitor.Member(u"FogDistance", &FogDistance);
  visitor.Member(u"Glowness", &Glowness);
  visitor.Close();
  DescribeHdr(visitor);
  DescribeSsao(visitor);
  DescribeToon(visitor);
  visitor.Open(u"CScene NPR");
  visitor.Member(u"NprEnable", &NprEnable);
  visitor.Member(u"PaintWeight", &PaintWeight);
}

void CScene::DescribeHdr(CMemberVisitor& visitor) {
  visitor.Open(u"CScene HDR");
  visitor.Member(u"HDREnable", &HDREnable);
  visitor.Member(u"HDRBrightThreshold", &HDRBrightThreshold);
  visitor.Member(u"HDRBloomScale", &HDRBloomScale);
  visitor.Member(u"HDRToneEnable", &HDRToneEnable);
  visitor.Member(u"HDRGaussianScalar", &HDRGaussianScalar);
  visitor.Member(u"HDRExposure", &HDRExposure);
  visitor.Member(u"HDRAdaptSpeed", &HDRAdaptSpeed);
  visitor.EnumMember(u"HDRGlareType", HDRGlareType, GLARE_TYPE_NAMES);
  visitor.Member(u"HDRGlareScale", &HDRGlareScale);
  visitor.Close();
}

void CScene::DescribeSsao(CMemberVisitor& visitor) {
  visitor.Open(u"CScene SSAO");
  visitor.Member(u"SSAOEnable", &SSAOEnable);
  visitor.Member(u"SSAOQuality", &SSAOQuality);
  visitor.Member(u"SSAORadius", &SSAORadius);
  visitor.Member(u"BlurRadius", &BlurRadius);
  visitor.Member(u"SSAOContrast", &SSAOContrast);
  visitor.Member(u"CombineSSAOEnable", &CombineSSAOEnable);
  visitor.Close();
}

void CScene::DescribeToon(CMemberVisitor& visitor) {
  static constexpr std::array edgeColorNames{u"EC_Silhouette", u"EC_Texture"};
  visitor.Open(u"CScene Toon Shading");
  visitor.Member(u"ToonEnable", &ToonEnable);
  visitor.Member(u"ToonInterSectionLine", &ToonInterSectionLine);
  visitor.EnumMember(u"ToonEdgeColor", ToonEdgeColor, edgeColorNames);
  visitor.Member(u"ToonEdgeWidth", &ToonEdgeWidth);
  visitor.Member(u"ToonEdgeIntensity", &ToonEdgeIntensity);
  visitor.Member(u"ToonNormalThreshold", &ToonNormalThreshold);
  visitor.Member(u"ToonNormalSensitivity", &ToonNormalSensitivity);
  for (float& level : ToonLevel) visitor.Member(u"ToonLevel", &level);
  visitor.ColorMember(u"ToonSilhouetteColor", ToonSilhouetteColor);
  visitor.ColorMember(u"ToonLightedColor", ToonLightedColor);
  visitor.ColorMember(u"ToonShadedColor", ToonShadedColor);
  visitor.Close();
}

Result CScene::SetAttachedObject(size_t slot, CBase* object) {
  if (slot >= AttachedObjects.size()) return QV_E_OUTOFRANGE;
  if (!object) return QV_E_INVALIDARG;
  return SetPart(AttachedObjects[slot], object);
}

}  // namespace QV
