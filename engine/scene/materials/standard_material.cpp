#include "engine/scene/materials/standard_material.h"

#include <algorithm>
#include <new>
#include <span>
#include <utility>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
CStandardMaterial::CStandardMaterial() {
  TextureWeight.fill(1);
  TexUvScale.fill(VECTOR2_ONE);
}

void CStandardMaterial::TransferFields(Record& record) {
  if (!record.Since(2, 0)) record.Value(TwoSided);
  record.Value(Ambient);
  record.Value(Diffuse);
  record.Value(Specular);
  record.Value(Filter);
  record.Value(Shininess);
  record.Value(ShineStrength);
  record.Value(SelfIllum);
  record.Value(Opacity);
  record.Value(Opfall);
  record.Value(WireSize);
  record.Value(IORefract);
  record.Value(DimIntens);
  record.Value(DimMult);
  record.Value(SoftThresh);
  if (record.Since(2, 0)) record.Value(TwoSided);
  TransferChannels(record);
  if (record.Since(2, 5)) {
    record.Value(AlphaThreshold);
    record.Value(AlphaRefValue);
  }
  if (record.Since(2, 6)) record.Value(ShadowRefValue);
  else if (record.Reading()) ShadowRefValue = 0.2f;
}

// A file may have fewer channels than there are, or more, which nothing keeps.
void CStandardMaterial::TransferChannels(Record& record) {
  const bool wide = record.Since(2, 2);
  const size_t stored = record.Count(TEXTURE_COUNT, wide ? 8 : 4);
  const size_t kept = std::min(stored, TEXTURE_COUNT);
  const auto transfer = [&]<typename T>(ByChannel<T>& values) {
    if (stored == TEXTURE_COUNT) return record.Value(values);
    for (T& value : std::span(values).first(kept)) record.Value(value);
    record.Skip<T>(stored - kept);
  };

  for (CPointer<CBase>& texture : std::span(Texture).first(kept)) record.Link(texture, wide);
  record.SkipBytes((stored - kept) * (wide ? 8 : 4));
  if (record.Since(2, 0)) {
    transfer(TextureWeight);
  } else if (record.Reading()) {
    TextureWeight[TT_Glow] = 0.2f;
    TextureWeight[TT_Refraction] = 0;
  }
  if (record.Since(2, 1)) {
    transfer(TexUvTranslate);
    transfer(TexUvScale);
  }
  if (record.Since(2, 3)) record.Value(DiffTexBlend);
  if (record.Since(2, 4)) transfer(TexUvRotate);
}

void CStandardMaterial::ForEachPart(Parts& parts) {
  CMaterial::ForEachPart(parts);
  for (CPointer<CBase>& texture : Texture) parts.Own(texture, Parts::SharedByCopy);
}

void CStandardMaterial::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array blendNames{u"TBT_Modulate", u"TBT_Add", u"TBT_Overlay"};
  visitor.ColorMember(u"Ambient", Ambient);
  visitor.ColorMember(u"Diffuse", Diffuse);
  visitor.ColorMember(u"Specular", Specular);
  visitor.ColorMember(u"Filter", Filter);
  visitor.Member(u"Shininess", &Shininess);
  visitor.Member(u"ShineStrength", &ShineStrength);
  visitor.Member(u"SelfIllum", &SelfIllum);
  visitor.Member(u"Opacity", &Opacity);
  visitor.Member(u"Opfall", &Opfall);
  visitor.Member(u"WireSize", &WireSize);
  visitor.Member(u"IORefract", &IORefract);
  visitor.Member(u"DimIntens", &DimIntens);
  visitor.Member(u"DimMult", &DimMult);
  visitor.Member(u"SoftThresh", &SoftThresh);
  visitor.Member(u"TwoSided", &TwoSided);
  visitor.Member(u"Valid", &Valid);
  visitor.EnumMember(u"DiffTexBlend", DiffTexBlend, blendNames);
  DescribeChannels(visitor);
  visitor.Member(u"AlphaThreshold", &AlphaThreshold);
  visitor.Member(u"AlphaRefValue", &AlphaRefValue);
  visitor.Member(u"ShadowRefValue", &ShadowRefValue);
}

void CStandardMaterial::DescribeChannels(CMemberVisitor& visitor) {
  visitor.Open(u"Texture");
  for (uint32_t channel = 0; channel < TEXTURE_COUNT; ++channel) {
    visitor.OpenElement(channel);
    visitor.Member(u"TextureWeight", &TextureWeight[channel]);
    visitor.Member(u"TexUvTranslate", &TexUvTranslate[channel]);
    visitor.Member(u"TexUvScale", &TexUvScale[channel]);
    visitor.Member(u"TexUvRotate", &TexUvRotate[channel]);
    visitor.Close();
  }
  visitor.Close();
}

void CStandardMaterial::ListDataControlled(DataCollector& collector) {
  CMaterial::ListDataControlled(collector);
  collector.EnterAll(Texture);
}

}  // namespace QV
