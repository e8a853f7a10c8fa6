#pragma once

#include "engine/geometry/mapped_surface.h"

namespace QV {

enum class EBillboardBlendMode : int32_t { BM_AlphaBlend, BM_Additive, BM_Subtractive };
enum class EBillboardType : int32_t { BT_RotateZ, BT_FaceCam };

// A card that the host turns to the camera, wholly or about the Z axis only.
class CBillboard : public Stored<CBillboard, CMappedSurface, "CBillboard", 2, 1> {
 public:
  EBillboardBlendMode BlendMode = EBillboardBlendMode::BM_AlphaBlend;
  EBillboardType Type = EBillboardType::BT_RotateZ;
  int32_t UVWMapQuantity = 0;  // as last described

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
