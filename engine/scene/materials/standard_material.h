#pragma once

#include <array>

#include "engine/core/math/vector.h"
#include "engine/scene/materials/material_base.h"
#include "engine/scene/materials/material_values.h"

namespace QV {

enum class ETextureBlendType : int32_t { TBT_Modulate, TBT_Add, TBT_Overlay };

// The channels of the standard material: what a texture is for.
enum ETextureType : int32_t {
  TT_Ambient,
  TT_Diffuse,
  TT_Specular,
  TT_Shininess,
  TT_Glow,
  TT_Displacement,
  TT_Opacity,
  TT_DiffuseBlend,
  TT_Bump,
  TT_Reflection,
  TT_Refraction,
  TT_Cube
};

// The ordinary material of a surface: colours, shading values and a texture in each of twelve channels.
class CStandardMaterial : public Stored<CStandardMaterial, CSurfaceMaterial, "CStandardMaterial", 2, 6> {
 public:
  static constexpr size_t TEXTURE_COUNT = std::tuple_size_v<TextureWeights>;
  template <typename T>
  using ByChannel = std::array<T, TEXTURE_COUNT>;

  CVector3<float> Ambient{0.2f, 0.2f, 0.2f};
  CVector3<float> Diffuse{0.8f, 0, 0};
  CVector3<float> Specular{0.5f, 0.5f, 0.5f};
  CVector3<float> Filter;
  float Shininess = 0.5f;
  float ShineStrength = 1;
  float SelfIllum = 0;
  float Opacity = 1;
  float Opfall = 0;
  float WireSize = 0;
  float IORefract = 0;
  float DimIntens = 0;
  float DimMult = 0;
  float SoftThresh = 0;
  bool TwoSided = false;
  bool AlphaThreshold = false;
  float AlphaRefValue = 0.5f;
  float ShadowRefValue = 0;

  ByChannel<CPointer<CBase>> Texture;
  ByChannel<float> TextureWeight;
  ByChannel<CVector2> TexUvTranslate{};
  ByChannel<CVector2> TexUvScale;
  ByChannel<float> TexUvRotate{};
  ETextureBlendType DiffTexBlend = ETextureBlendType::TBT_Modulate;

  CStandardMaterial();

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  void ListDataControlled(DataCollector& collector) override;

  // By channel, which has to be one of the twelve.
  float& GetTextureWeightRef(size_t channel) { return TextureWeight[channel]; }
  const CVector2& GetTexUvTranslate(size_t channel) const { return TexUvTranslate[channel]; }
  const CVector2& GetTexUvScale(size_t channel) const { return TexUvScale[channel]; }
  float GetTexUvRotate(size_t channel) const { return TexUvRotate[channel]; }
  void SetTexUvTranslate(size_t channel, const CVector2& translate) {
    TexUvTranslate[channel] = translate;
    Modified = true;
  }
  void SetTexUvScale(size_t channel, const CVector2& scale) {
    TexUvScale[channel] = scale;
    Modified = true;
  }
  void SetTexUvRotate(size_t channel, float angle) {
    TexUvRotate[channel] = angle;
    Modified = true;
  }

 private:
  void TransferChannels(Record& record);
  void DescribeChannels(CMemberVisitor& visitor);
};

}  // namespace QV
