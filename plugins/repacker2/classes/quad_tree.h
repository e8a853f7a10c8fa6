#pragma once

#include <array>

#include "engine/core/animation/tamor.h"

namespace QV {

// A node of an old terrain's subdivision. Only the products know what its values mean.
class CQuadTree : public Stored<CQuadTree, CTamor, "CQuadTree", 2, 1> {
 public:
  Unassigned<uint64_t> Key = 0;
  Unassigned<uint32_t> ParamA = 0;
  Unassigned<uint32_t> ParamB = 0;
  Unassigned<std::array<CPointer<CBase>, 4>> Children;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
};

}  // namespace QV
