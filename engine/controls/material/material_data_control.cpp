#include "engine/controls/material/material_data_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Pairs the values of two objects, each of which is a material or its values.
template <typename A, typename B, typename Visit>
void ForEachMaterialValue(A& a, B& b, Visit visit) {
  visit(a.Ambient, b.Ambient);
  visit(a.Diffuse, b.Diffuse);
  visit(a.Specular, b.Specular);
  visit(a.Shininess, b.Shininess);
  visit(a.ShineStrength, b.ShineStrength);
  visit(a.SelfIllum, b.SelfIllum);
  visit(a.Opacity, b.Opacity);
  visit(a.Opfall, b.Opfall);
  visit(a.SoftThresh, b.SoftThresh);
  for (size_t i = 0; i < a.TextureWeight.size(); ++i) visit(a.TextureWeight[i], b.TextureWeight[i]);
}

}  // namespace

CMaterialValues CMaterialValues::Of(const CStandardMaterial& material) {
  CMaterialValues values;
  ForEachMaterialValue(values, material, [](auto& own, const auto& source) { own = source; });
  return values;
}

void CMaterialValues::WriteTo(CStandardMaterial& material) const {
  ForEachMaterialValue(*this, material, [](const auto& own, auto& target) { target = own; });
  material.Invalidate();
}

void CMaterialValues::Add(const CMaterialValues& other, float weight) {
  ForEachMaterialValue(*this, other, [weight](auto& sum, const auto& value) { sum += value * weight; });
}

void CMaterialDataControl::Transfer(Record& record) {
  CDataControl::Transfer(record);
  record.Level(Info);
}

void CMaterialDataControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CMaterialDataControl Member");
  visitor.ColorMember(u"AMBIENT", Values.Ambient);
  visitor.ColorMember(u"DIFFUSE", Values.Diffuse);
  visitor.ColorMember(u"SPECULAR", Values.Specular);
  visitor.Member(u"SHININESS", &Values.Shininess);
  visitor.Member(u"SHINESTRENGTH", &Values.ShineStrength);
  visitor.Member(u"SELFILLUM", &Values.SelfIllum);
  visitor.Member(u"OPACITY", &Values.Opacity);
  visitor.Member(u"OPFALL", &Values.Opfall);
  visitor.Member(u"SOFTTHRESH", &Values.SoftThresh);
  DescribeTextureWeights(visitor, Values.TextureWeight);
  visitor.Close();
  CDataControl::DescribeMembers(visitor);
}

void DescribeTextureWeights(CMemberVisitor& visitor, TextureWeights& weights) {
  static constexpr CStandardMaterial::ByChannel<const char16_t*> names{
      u"Ambient Weight", u"Diffuse Weight",      u"Specular Weight",   u"Shininess Weight",
      u"Glow Weight",    u"Displacement Weight", u"Opacity Weight",    u"DiffuseBlend Weight",
      u"Bump Weight",    u"Reflection Weight",   u"Refraction Weight", u"Cube Weight"};
  for (size_t i = 0; i < weights.size(); ++i) visitor.Member(names[i], &weights[i]);
}

}  // namespace QV
