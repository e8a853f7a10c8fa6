#pragma once

#include "engine/controls/value_control.h"
#include "engine/scene/materials/standard_material.h"

namespace QV {

// The base of the controls that animate the colours, the shading values and the texture weights of a standard
// material.
class CMaterialDataControl
    : public Stored<CMaterialDataControl, CValueControl<CMaterialValues, PassValues::ToCopies>,
                    "CMaterialDataControl", 2, 0> {
 public:
  void TransferFields(Record&) override {}
  void DescribeFields(CMemberVisitor& visitor) override;

  // Puts a material's own values where this control takes those, for want of keys.
  virtual void TakeOwnValues(CMaterialValues& values, const CMaterialValues& own) const { values = own; }

  // Before Values go into the material, for a control that has blended its own ones into them.
  virtual void KeepOwnValues(CStandardMaterial&) {}

 protected:
  void WriteValues(CStandardMaterial& material) override {
    KeepOwnValues(material);
    CValueControl::WriteValues(material);
  }
};

void DescribeTextureWeights(CMemberVisitor& visitor, TextureWeights& weights);

// Old layouts have an offset and a tiling where a material has a translation and a scale.
struct CUvData {
  CVector2 Offset;
  CVector2 Tiling;

  // The oldest ones counted the offset in tiles, and the other way round.
  CUvData FromTiles() const { return {{-(Offset.x * Tiling.x), -(Offset.y * Tiling.y)}, Tiling}; }
};

}  // namespace QV
