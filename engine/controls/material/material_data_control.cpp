#include "engine/controls/material/material_data_control.h"

#include "engine/core/member_visitor.h"

namespace QV {

void CMaterialDataControl::DescribeFields(CMemberVisitor& visitor) {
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
}

void DescribeTextureWeights(CMemberVisitor& visitor, TextureWeights& weights) {
  static constexpr CStandardMaterial::ByChannel<const char16_t*> names{
      u"Ambient Weight", u"Diffuse Weight",      u"Specular Weight",   u"Shininess Weight",
      u"Glow Weight",    u"Displacement Weight", u"Opacity Weight",    u"DiffuseBlend Weight",
      u"Bump Weight",    u"Reflection Weight",   u"Refraction Weight", u"Cube Weight"};
  for (size_t i = 0; i < weights.size(); ++i) visitor.Member(names[i], &weights[i]);
}

}  // namespace QV
