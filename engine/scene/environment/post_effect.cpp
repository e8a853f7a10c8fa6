#include "engine/scene/environment/post_effect.h"

#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CPostEffect::TransferFields(Record& record) {
  record.Value(Enable);
  record.Value(SupportedSystem);
  record.Array(Source);
  record.Array(Variables);
  record.List(CustomSamplers, 40, [&record](CSampler& sampler) {
    record.Link(sampler.Texture);
    record.Value(sampler.AddressU);
    record.Value(sampler.AddressV);
    record.Value(sampler.MinFilter);
    record.Value(sampler.MagFilter);
    record.Value(sampler.BorderColor);
  });
  if (record.Since(1, 1)) record.Value(UncompressedSourceSize);
}

void CPostEffect::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Each(CustomSamplers, [&parts](CSampler& sampler) { parts.Own(sampler.Texture); });
}

void CPostEffect::DescribeMembers(CMemberVisitor& visitor) {
  static constexpr std::array systemNames{u"SS_Auto", u"SS_DX9", u"SS_DX10"};
  static constexpr std::array addressingNames{u"TA_Clamp", u"TA_Wrap", u"TA_Mirror", u"TA_Border"};
  static constexpr std::array filterNames{u"TFT_Point", u"TFT_Linear"};
  visitor.Open(u"CPostEffect Members");
  visitor.Member(u"Enable", &Enable);
  visitor.EnumMember(u"Supported System", SupportedSystem, systemNames);
  visitor.Member(u"Uncompressed Source Size", &UncompressedSourceSize);
  visitor.Open(u"Variables");
  for (uint32_t i = 0; i < Variables.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"Register", &Variables[i].Register);
    visitor.Member(u"Data", &Variables[i].Data);
    visitor.Close();
  }
  visitor.Close();
  visitor.Open(u"Custom Samplers");
  for (uint32_t i = 0; i < CustomSamplers.size(); ++i) {
    CSampler& sampler = CustomSamplers[i];
    visitor.OpenElement(i);
    visitor.EnumMember(u"AddressU", sampler.AddressU, addressingNames);
    visitor.EnumMember(u"AddressV", sampler.AddressV, addressingNames);
    visitor.EnumMember(u"MinFilter", sampler.MinFilter, filterNames);
    visitor.EnumMember(u"MagFilter", sampler.MagFilter, filterNames);
    visitor.Member(u"BorderColor", &sampler.BorderColor);
    visitor.Close();
  }
  visitor.Close();
  visitor.Close();
  CTamor::DescribeMembers(visitor);
}

}  // namespace QV
