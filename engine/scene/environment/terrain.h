#pragma once

#include "engine/core/animation/tamor.h"

namespace QV {

// The ground of a scene: objects of any class.
class CTerrain : public Stored<CTerrain, CTamor, "CTerrain", 2, 2> {
 public:
  CPointer<CBase> SecondaryObject;
  CPointer<CBase> PrimaryObject;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
};

}  // namespace QV
