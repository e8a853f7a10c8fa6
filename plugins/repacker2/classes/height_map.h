#pragma once

#include <array>
#include <vector>

#include "engine/core/animation/tamor.h"

namespace QV {

// The heights of an old terrain. None of its values is stored.
class CHeightData : public Stored<CHeightData, CTamor, "CHeightData", 2, 0> {
 public:
  Unassigned<uint64_t> KeyA = 0;
  Unassigned<uint64_t> KeyB = 0;
  Unassigned<std::array<uint32_t, 4>> Params{};
  Personal<std::vector<float>> Heights;

  void TransferFields(Record&) override {}
};

namespace Older {

// An old terrain. It has only its name in common with the engine's CHeightMap, whose place it takes here.
class CHeightMap : public Stored<CHeightMap, CTamor, "CHeightMap", 2, 1> {
 public:
  Personal<CHeightData> HeightData;
  Unassigned<CPointer<CBase>> Child;

  void Transfer(Record& record) override;
  void ForEachPart(Parts& parts) override;
};

}  // namespace Older
}  // namespace QV
