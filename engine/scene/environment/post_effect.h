#pragma once

#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/core/buffer.h"
#include "engine/core/math/vector.h"

namespace QV {

enum class ESupportedSystem : int32_t { SS_Auto, SS_DX9, SS_DX10 };
enum class ETextureAddressing : int32_t { TA_Clamp, TA_Wrap, TA_Mirror, TA_Border };
enum class ETextureFilter : int32_t { TFT_Point, TFT_Linear };

// An effect that the host runs over the finished picture. Its program is kept as it is, never looked into.
class CPostEffect : public Stored<CPostEffect, CTamor, "CPostEffect", 1, 1> {
 public:
  struct CVariable {
    uint32_t Register = 0;
    CVector4 Data;

    bool operator==(const CVariable&) const = default;
  };

  struct CSampler {
    CPointer<CBase> Texture;
    ETextureAddressing AddressU = ETextureAddressing::TA_Clamp;
    ETextureAddressing AddressV = ETextureAddressing::TA_Clamp;
    ETextureFilter MinFilter = ETextureFilter::TFT_Point;
    ETextureFilter MagFilter = ETextureFilter::TFT_Point;
    CColor BorderColor;
  };

  bool Enable = true;
  ESupportedSystem SupportedSystem = ESupportedSystem::SS_Auto;
  CBuffer<char> Source;  // compressed
  uint32_t UncompressedSourceSize = 0;
  std::vector<CVariable> Variables;
  std::vector<CSampler> CustomSamplers;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
};

static_assert(sizeof(CPostEffect::CVariable) == 20);

}  // namespace QV
