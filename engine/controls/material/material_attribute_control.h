#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/material/material_data_control.h"

namespace QV {

// Takes a material's values from key to key, at the caller's time whatever the Frequency; before version 2.03
// the keys are in the control's own time. What has no keys stays as the material has it.
class CMaterialAttributeControl
    : public Stored<CMaterialAttributeControl, CMaterialDataControl, "CMaterialAttributeControl", 2, 3> {
 public:
  struct CMtrlLightKey
      : StoredKey<CMtrlLightKey, CTransitionKey, "CMaterialAttributeControl", "CMtrlLightKey"> {
    CVector3<float> Ambient = RGB_WHITE;
    CVector3<float> Diffuse = RGB_WHITE;
    CVector3<float> Specular = RGB_WHITE;
    float Shininess = 0;
    float ShineStrength = 0;
    float SelfIllum = 0;

    static void ForEachField(auto visit) {
      visit(u"Ambient", &CMtrlLightKey::Ambient, &CMemberVisitor::ColorMember);
      visit(u"Diffuse", &CMtrlLightKey::Diffuse, &CMemberVisitor::ColorMember);
      visit(u"Specular", &CMtrlLightKey::Specular, &CMemberVisitor::ColorMember);
      visit(u"Shininess", &CMtrlLightKey::Shininess);
      visit(u"ShineStrength", &CMtrlLightKey::ShineStrength);
      visit(u"SelfIllum", &CMtrlLightKey::SelfIllum);
    }
  };

  struct CMtrlSelfKey : StoredKey<CMtrlSelfKey, CTransitionKey, "CMaterialAttributeControl", "CMtrlSelfKey"> {
    float Opacity = 0;
    float Opfall = 0;
    float SoftThresh = 0;

    static void ForEachField(auto visit) {
      visit(u"Opacity", &CMtrlSelfKey::Opacity);
      visit(u"Opfall", &CMtrlSelfKey::Opfall);
      visit(u"SoftThresh", &CMtrlSelfKey::SoftThresh);
    }
  };

  struct CMtrlTextureKey
      : StoredKey<CMtrlTextureKey, CTransitionKey, "CMaterialAttributeControl", "CMtrlTextureKey"> {
    TextureWeights Weights{};

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CMtrlLightKey> LightKeys;  // all in the order of their times
  std::vector<CMtrlSelfKey> SelfKeys;
  std::vector<CMtrlTextureKey> TextureKeys;
  uint32_t LightLastIndex = 0;
  uint32_t SelfLastIndex = 0;
  uint32_t TextLastIndex = 0;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  void TakeOwnValues(CMaterialValues& values, const CMaterialValues& own) const override;
  Time GetEndTime() const override { return GetLatestKeyTime(LightKeys, SelfKeys, TextureKeys); }

 private:
  void TransferColumns(Record& record);
};

}  // namespace QV
