#pragma once

#include "engine/geometry/mapped_surface.h"

namespace QV {

// A surface that reflects the scene.
class CMirrorSurface : public Stored<CMirrorSurface, CMappedSurface, "CMirrorSurface", 1, 0> {
 public:
  uint32_t UVWMapQuantity = 0;  // as last described

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
