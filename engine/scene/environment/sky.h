#pragma once

#include "engine/core/animation/tamor.h"

namespace QV {

// The sky of a scene: an object of any class, with a setting.
class CSky : public Stored<CSky, CTamor, "CSky", 2, 1> {
 public:
  CPointer<CBase> SubObject;
  bool FogIncluded = false;  // the scene's fog reaches the sky

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
