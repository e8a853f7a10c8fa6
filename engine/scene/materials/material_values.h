#pragma once

#include <array>
#include <tuple>

#include "engine/core/math/vector.h"

namespace QV {

class CStandardMaterial;

using TextureWeights = std::array<float, 12>;

// What the material controls animate of a standard material.
struct CMaterialValues {
  using Target = CStandardMaterial;

  CVector3<float> Ambient;
  CVector3<float> Diffuse;
  CVector3<float> Specular;
  float Shininess = 0;
  float ShineStrength = 0;
  float SelfIllum = 0;
  float Opacity = 0;
  float Opfall = 0;
  float SoftThresh = 0;
  TextureWeights TextureWeight{};

  // Of a material or of its values.
  static auto Fields(auto& object) {
    return std::tie(object.Ambient, object.Diffuse, object.Specular, object.Shininess, object.ShineStrength,
                    object.SelfIllum, object.Opacity, object.Opfall, object.SoftThresh, object.TextureWeight);
  }
  static CMaterialValues Of(const CStandardMaterial& material);
  void WriteTo(CStandardMaterial& material) const;
  void Add(const CMaterialValues& other, float weight);

  bool operator==(const CMaterialValues&) const = default;
};

}  // namespace QV
