#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/core/animation/data_control.h"
#include "engine/scene/environment/scene.h"

namespace QV {

// Switches an image light on and off, and fades its strength.
class CImageLightControl : public Stored<CImageLightControl, CDataControl, "CImageLightControl", 1, 1> {
 public:
  struct CIblKey : CTransitionKey {
    static constexpr ClassInfo Info{"CIblKey", &CTransitionKey::Info, 1, 0,
                                    ClassIdFromName("CImageLightControlCIblKey")};
    bool Active = false;
    float Strength = 0;

    void Transfer(Record& record);
    void TransferValues(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CIblKey> Keys;  // in the order of their times
  uint32_t LastIndex = 0;

  void Transfer(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
};

// Animates the bloom, the tone mapping and the glare of a scene.
class CHDRControl : public Stored<CHDRControl, CDataControl, "CHDRControl", 1, 1> {
 public:
  struct CHdrKey : CTransitionKey {
    static constexpr ClassInfo Info{"CHdrKey", &CTransitionKey::Info, 1, 0,
                                    ClassIdFromName("CHDRControlCHdrKey")};
    bool HDREnable = false;
    float BrightThreshold = 0;
    float BloomScale = 0;
    bool ToneEnable = false;
    float GaussianScalar = 0;
    float Exposure = 0;
    float AdaptSpeed = 0;
    EGlareType GlareType = EGlareType::GT_Disable;
    float GlareScale = 0;

    void Transfer(Record& record);
    void TransferValues(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CHdrKey> Keys;  // in the order of their times
  uint32_t LastIndex = 0;

  void Transfer(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
};

}  // namespace QV
