#include "engine/scene/materials/material_values.h"

#include "engine/scene/materials/standard_material.h"

namespace QV {
namespace {

// Shows together the same value of several objects, each of which is a material or its values.
template <typename Visit, typename... Objects>
void ForEachMaterialValue(Visit visit, Objects&... objects) {
  visit(objects.Ambient...);
  visit(objects.Diffuse...);
  visit(objects.Specular...);
  visit(objects.Shininess...);
  visit(objects.ShineStrength...);
  visit(objects.SelfIllum...);
  visit(objects.Opacity...);
  visit(objects.Opfall...);
  visit(objects.SoftThresh...);
  for (size_t i = 0; i < CStandardMaterial::TEXTURE_COUNT; ++i) visit(objects.TextureWeight[i]...);
}

}  // namespace

CMaterialValues CMaterialValues::Of(const CStandardMaterial& material) {
  CMaterialValues values;
  ForEachMaterialValue([](auto& own, const auto& source) { own = source; }, values, material);
  return values;
}

void CMaterialValues::WriteTo(CStandardMaterial& material) const {
  ForEachMaterialValue([](const auto& own, auto& target) { target = own; }, *this, material);
  material.Invalidate();
}

void CMaterialValues::Add(const CMaterialValues& other, float weight) {
  ForEachMaterialValue([weight](auto& sum, const auto& value) { sum += value * weight; }, *this, other);
}

}  // namespace QV
