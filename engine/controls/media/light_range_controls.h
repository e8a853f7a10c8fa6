#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/value_control.h"
#include "engine/scene/environment/light.h"

namespace QV {

struct CPointLightValues {
  using Target = CPointLight;

  float Range = 0;

  static auto Fields(CPointLight& light) { return std::tie(light.Range); }
  static CPointLightValues Of(const CPointLight& light) { return {light.Range}; }
  void WriteTo(CPointLight& light) const { light.Range = Range; }
  bool operator==(const CPointLightValues&) const = default;
};

// Takes the range of a point light from key to key: at the caller's time whatever the Frequency, and whether
// it is Active or not.
class CPointLightControl
    : public Stored<CPointLightControl, CValueControl<CPointLightValues>, "CPointLightControl", 2, 4> {
 public:
  struct CRangeKey : StoredKey<CRangeKey, CTransitionKey, "CPointLightControl", "CRangeKey"> {
    float Range = 0;

    static void ForEachField(auto visit) { visit(u"Range", &CRangeKey::Range); }
  };

  std::vector<CRangeKey> Keys;  // in the order of their times
  uint32_t LastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }

  // Puts a key at the frame that is nearest to its Time times the Frequency, in place of one that is there.
  Result SetKey(CRangeKey key, float framesPerSecond);

 private:
  void TransferColumns(Record& record);
};

struct CSpotLightValues {
  using Target = CSpotLight;

  float Range = 0;
  CVector3<float> FalloffPhiTheta;

  static auto Fields(CSpotLight& light) {
    return std::tie(light.Range, light.Falloff, light.Phi, light.Theta);
  }
  static CSpotLightValues Of(const CSpotLight& light);
  void WriteTo(CSpotLight& light) const;
  bool operator==(const CSpotLightValues&) const = default;
};

// The same for the range and the cone of a spot light.
class CSpotLightControl
    : public Stored<CSpotLightControl, CValueControl<CSpotLightValues>, "CSpotLightControl", 2, 3> {
 public:
  struct CSpotLightKey : StoredKey<CSpotLightKey, CTransitionKey, "CSpotLightControl", "CSpotLightKey"> {
    CVector3<float> FalloffPhiTheta;
    float Range = 0;

    static void ForEachField(auto visit) {
      visit(u"FalloffPhiTheta", &CSpotLightKey::FalloffPhiTheta);
      visit(u"Range", &CSpotLightKey::Range);
    }
  };

  std::vector<CSpotLightKey> Keys;  // in the order of their times
  uint32_t LastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
};

}  // namespace QV
