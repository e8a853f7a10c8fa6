#pragma once

#include <cstdint>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// How a tree loses detail with distance: the levels that are made, and when they show.
struct SSylLodInfo {
  static constexpr SSylSection SECTION{9000, 9001, SylEnd::AfterField, "malformed lod info",
                                       "premature end of file reached parsing new lod info"};
  void Transfer(CTreeRecord& record);

  int32_t m_nMode = 1;
  float m_fNear = 0.07f;
  float m_fFar = 0.7f;
  float m_fLeafSizeStep = 0.5f;  // leaves grow by this share with each level
  float m_fTransition = 0.0f;    // stored by itself, with token 16014

  int32_t m_nNumBranchLodLevels = 6;
  float m_fBranchLodFirstFraction = 1.0f;  // share of all branches, by weight, that the first level draws
  float m_fBranchLodLastFraction = 0.5f;   // share that the last level draws
  float m_fBranchLodRandomMix = 0.0f;
  float m_fBranchLodTopFraction = 0.05f;  // branches this near to the heaviest come before all others

  int32_t m_nNumLeafLodLevels = 4;  // with ready-made leaves, the number of those levels
  float m_fLeafLodClusterFactor = 0.3f;
};

}  // namespace Sylvrane
