#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/value_control.h"
#include "engine/scene/environment/light.h"

namespace QV {

struct CLightValues {
  using Target = CLight;

  CVector3<float> Rgb;
  float Multiplier = 0;

  static auto Fields(CLight& light) { return std::tie(light.Rgb, light.Multiplier); }
  static CLightValues Of(const CLight& light) { return {light.Rgb, light.Multiplier}; }
  void WriteTo(CLight& light) const;
  bool operator==(const CLightValues&) const = default;
};

// The base of the controls that animate the colour and the brightness of a light.
class CLightDataControl
    : public Stored<CLightDataControl, CValueControl<CLightValues>, "CLightDataControl", 2, 0> {
 public:
  void TransferFields(Record&) override {}
  void DescribeFields(CMemberVisitor& visitor) override;
};

// Takes the colour and the multiplier of any light from key to key. What has no keys stays as the light has
// it.
class CLightControl : public Stored<CLightControl, CLightDataControl, "CLightControl", 2, 4> {
 public:
  struct CColorKey : StoredKey<CColorKey, CTransitionKey, "CLightControl", "CColorKey"> {
    CVector3<float> Color = RGB_WHITE;

    static void ForEachField(auto visit) { visit(u"Color", &CColorKey::Color, &CMemberVisitor::ColorMember); }
  };

  struct CMultiplierKey : StoredKey<CMultiplierKey, CTransitionKey, "CLightControl", "CMultiplierKey"> {
    float Multiplier = 1;

    static void ForEachField(auto visit) { visit(u"Multiplier", &CMultiplierKey::Multiplier); }
  };

  std::vector<CColorKey> ColorKeys;  // both in the order of their times
  std::vector<CMultiplierKey> MultiplierKeys;
  uint32_t ColorLastIndex = 0;
  uint32_t MultiplierLastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Time GetEndTime() const override { return GetLatestKeyTime(ColorKeys, MultiplierKeys); }

 private:
  struct CColorKey_V23;

  void ReadJointKeys(Record& record);
  void TransferColumns(Record& record);
};

}  // namespace QV
