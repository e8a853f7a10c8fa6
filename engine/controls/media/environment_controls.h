#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/core/animation/data_control.h"
#include "engine/scene/environment/scene.h"

namespace QV {

// Switches an image light on and off, and fades its strength.
class CImageLightControl : public Stored<CImageLightControl, CDataControl, "CImageLightControl", 1, 1> {
 public:
  struct CIblKey : StoredKey<CIblKey, CTransitionKey, "CImageLightControl", "CIblKey"> {
    bool Active = false;
    float Strength = 0;

    static void ForEachField(auto visit) {
      visit(u"Active", &CIblKey::Active);
      visit(u"Strength", &CIblKey::Strength);
    }
  };

  std::vector<CIblKey> Keys;  // in the order of their times
  uint32_t LastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
};

// Animates the bloom, the tone mapping and the glare of a scene.
class CHDRControl : public Stored<CHDRControl, CDataControl, "CHDRControl", 1, 1> {
 public:
  struct CHdrKey : StoredKey<CHdrKey, CTransitionKey, "CHDRControl", "CHdrKey"> {
    bool HDREnable = false;
    float BrightThreshold = 0;
    float BloomScale = 0;
    bool ToneEnable = false;
    float GaussianScalar = 0;
    float Exposure = 0;
    float AdaptSpeed = 0;
    EGlareType GlareType = EGlareType::GT_Disable;
    float GlareScale = 0;

    static void ForEachField(auto visit) {
      visit(u"HDREnable", &CHdrKey::HDREnable);
      visit(u"BrightThreshold", &CHdrKey::BrightThreshold);
      visit(u"BloomScale", &CHdrKey::BloomScale);
      visit(u"ToneEnable", &CHdrKey::ToneEnable);
      visit(u"GaussianScalar", &CHdrKey::GaussianScalar);
      visit(u"Exposure", &CHdrKey::Exposure);
      visit(u"AdaptSpeed", &CHdrKey::AdaptSpeed);
      visit(u"GlareType", &CHdrKey::GlareType, GLARE_TYPE_NAMES);
      visit(u"GlareScale", &CHdrKey::GlareScale);
    }
  };

  std::vector<CHdrKey> Keys;  // in the order of their times
  uint32_t LastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
};

}  // namespace QV
