#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// One leaf in its place, for one level of detail. A model keeps only what Transfer lists.
struct SylLeafLodRecord {
  static constexpr SSylSection SECTION{7004, 7005, SylEnd::AfterField, "malformed billboard leaf"};
  void Transfer(CTreeRecord& record);

  uint8_t m_ucGroupIndex = 0;
  uint8_t m_ucDimming = 0;                                  // 255 is fully lit
  std::array<uint32_t, 4> m_aulColors{~0u, ~0u, ~0u, ~0u};  // one for each corner of the card, as below
  std::array<SylVec3, 4> m_acNormals;
  std::array<SylVec3, 4> m_acCornerVectorsB;  // to the side of the normal
  std::array<SylVec3, 4> m_acCornerVectorsC;  // up from the normal
  SylVec3 m_cPosition;
  uint32_t m_ucMapIndex = 0;  // twice the texture's index, plus 1 for its mirror image; a byte in models
  std::array<float, 2> m_afWindWeights{};   // 0 to 1
  std::array<int32_t, 2> m_anWindGroups{};  // wind matrices
};

// The leaves of each level of detail, the fullest first.
using SylLeafLods = std::vector<std::vector<SylLeafLodRecord>>;

// The section of the leaves that a model brings ready-made. Answers whether it was its turn.
bool TransferLeafLods(CTreeRecord& record, SylLeafLods& vLeafLods);

}  // namespace Sylvrane
