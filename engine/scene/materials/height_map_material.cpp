#include "engine/scene/materials/height_map_material.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CHeightMapMaterial::TransferFields(Record& record) {
  record.Value(Diffuse);
  record.Value(Specular);
  record.Value(Ambient);
  record.Value(Shininess);
  record.Value(ShineStrength);
  record.Value(NormalMap);
  if (record.Since(1, 1)) record.Value(DetailMapWeight);
  record.Value(BumpMapWeight);
  record.Value(DecalUvTransform);
  record.Value(DetailUvTransform);
  record.Value(BumpUvTransform);
  record.Value(DecalUvScaleZ);
  record.Value(BumpUvScaleZ);
  record.Link(MapObject1);
  record.Link(MapObject2);
  record.Link(MapObject3);
}

void CHeightMapMaterial::ForEachPart(Parts& parts) {
  CMaterial::ForEachPart(parts);
  parts.Own(MapObject1);
  parts.Own(MapObject2);
  parts.Own(MapObject3);
}

void CHeightMapMaterial::DescribeMembers(CMemberVisitor& visitor) {
  const auto describe = [&visitor](std::u16string_view heading, CUvTransform& transform) {
    visitor.Open(heading);
    visitor.Member(u"Translate", &transform.Translate);
    visitor.Member(u"Scale", &transform.Scale);
    visitor.Member(u"Rotate", &transform.Rotate);
    visitor.Close();
  };
  visitor.Open(u"CHeightMapMaterial Members");
  visitor.ColorMember(u"Diffuse", Diffuse);
  visitor.ColorMember(u"Specular", Specular);
  visitor.ColorMember(u"Ambient", Ambient);
  visitor.Member(u"Shininess", &Shininess);
  visitor.Member(u"ShineStrength", &ShineStrength);
  visitor.Member(u"NormalMap", &NormalMap);
  visitor.Member(u"DetailMapWeight", &DetailMapWeight);
  visitor.Member(u"BumpMapWeight", &BumpMapWeight);
  describe(u"UvTransform Decal Map", DecalUvTransform);
  describe(u"UvTransform Detail Map", DetailUvTransform);
  describe(u"UvTransform Bump Map", BumpUvTransform);
  visitor.Member(u"DecalUvScaleZ", &DecalUvScaleZ);
  visitor.Member(u"BumpUvScaleZ", &BumpUvScaleZ);
  visitor.Close();
  CMaterial::DescribeMembers(visitor);
}

}  // namespace QV
