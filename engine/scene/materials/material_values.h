#pragma once

#include <array>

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

  static auto Fields(CStandardMaterial& material);
  static CMaterialValues Of(const CStandardMaterial& material);
  void WriteTo(CStandardMaterial& material) const;
  void Add(const CMaterialValues& other, float weight);

  bool operator==(const CMaterialValues&) const = default;
};

}  // namespace QV
