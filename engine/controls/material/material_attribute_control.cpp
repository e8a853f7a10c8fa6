#include "engine/controls/material/material_attribute_control.h"

#include <algorithm>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMaterialAttributeControl::CMtrlTextureKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(Weights);
}

void CMaterialAttributeControl::CMtrlTextureKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  DescribeTextureWeights(visitor, Weights);
  CTransitionKey::DescribeMembers(visitor);
}

void CMaterialAttributeControl::TransferFields(Record& record) {
  if (record.Since(2, 2)) {
    record.Keys(LightKeys);
    record.Keys(SelfKeys);
    record.Keys(TextureKeys);
  } else {
    TransferColumns(record);
  }
  if (record.Upgrades(Info)) DivideByFrequency(*this, LightKeys, SelfKeys, TextureKeys);
}

void CMaterialAttributeControl::TransferColumns(Record& record) {
  KeyColumns light(record, LightKeys);
  light.Times(2, 2);
  light.Value(&CMtrlLightKey::Ambient);
  light.Value(&CMtrlLightKey::Diffuse);
  light.Value(&CMtrlLightKey::Specular);
  light.Value(&CMtrlLightKey::Shininess);
  light.Value(&CMtrlLightKey::ShineStrength);
  light.Value(&CMtrlLightKey::SelfIllum);
  KeyColumns self(record, SelfKeys);
  self.Times(2, 2);
  self.Value(&CMtrlSelfKey::Opacity);
  self.Value(&CMtrlSelfKey::Opfall);
  self.Value(&CMtrlSelfKey::SoftThresh);
  KeyColumns texture(record, TextureKeys);
  texture.Times(2, 2);
  texture.Value(&CMtrlTextureKey::Weights);
  if (!record.Since(2, 1)) return;
  light.Value(&CTransitionKey::TransitionType);
  self.Value(&CTransitionKey::TransitionType);
  texture.Value(&CTransitionKey::TransitionType);
}

void CMaterialAttributeControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"CMaterialAttributeControl Light", u"LightLastIndex", LightLastIndex, LightKeys);
  DescribeKeyGroup(visitor, u"CMaterialAttributeControl Self", u"SelfLastIndex", SelfLastIndex, SelfKeys);
  DescribeKeyGroup(visitor, u"CMaterialAttributeControl Texture", u"TextLastIndex", TextLastIndex,
                   TextureKeys);
  CDataControl::DescribeMembers(visitor);
}

void CMaterialAttributeControl::TakeOwnValues(CMaterialValues& values, const CMaterialValues& own) const {
  if (!Active) return CMaterialDataControl::TakeOwnValues(values, own);
  if (LightKeys.empty()) {
    values.Ambient = own.Ambient;
    values.Diffuse = own.Diffuse;
    values.Specular = own.Specular;
    values.Shininess = own.Shininess;
    values.ShineStrength = own.ShineStrength;
    values.SelfIllum = own.SelfIllum;
  }
  if (SelfKeys.empty()) {
    values.Opacity = own.Opacity;
    values.Opfall = own.Opfall;
    values.SoftThresh = own.SoftThresh;
  }
  if (TextureKeys.empty()) values.TextureWeight = own.TextureWeight;
}

Result CMaterialAttributeControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  const CStandardMaterial* material = GetTarget();
  if (!material) return QV_E_INVALIDARG;
  SetValues(CMaterialValues::Of(*material));
  if constexpr (Info.Version() < 203) time = ScaleTime(time);
  if (const auto keys = FindKeysAround(time, LightKeys, LightLastIndex)) {
    const float eased = keys.Eased();
    Values.Ambient = keys.Between(&CMtrlLightKey::Ambient, eased);
    Values.Diffuse = keys.Between(&CMtrlLightKey::Diffuse, eased);
    Values.Specular = keys.Between(&CMtrlLightKey::Specular, eased);
    Values.Shininess = keys.Between(&CMtrlLightKey::Shininess, eased);
    Values.ShineStrength = keys.Between(&CMtrlLightKey::ShineStrength, eased);
    Values.SelfIllum = keys.Between(&CMtrlLightKey::SelfIllum, eased);
  }
  if (const auto keys = FindKeysAround(time, SelfKeys, SelfLastIndex)) {
    const float eased = keys.Eased();
    Values.Opacity = keys.Between(&CMtrlSelfKey::Opacity, eased);
    Values.Opfall = keys.Between(&CMtrlSelfKey::Opfall, eased);
    Values.SoftThresh = keys.Between(&CMtrlSelfKey::SoftThresh, eased);
  }
  if (const auto keys = FindKeysAround(time, TextureKeys, TextLastIndex)) {
    std::ranges::transform(
        keys.Previous->Weights, keys.Next->Weights, Values.TextureWeight.begin(),
        [eased = keys.Eased()](float from, float to) { return from + (to - from) * eased; });
  }
  return QV_S_OK;
}

}  // namespace QV
