#pragma once

#include <span>
#include <vector>

#include "engine/trees/runtime/geometry/compute_context.h"
#include "engine/trees/runtime/model/leaf_info.h"
#include "engine/trees/runtime/model/leaf_record.h"

namespace Sylvrane {

// Makes a level of detail from the leaves of the level before it: a random share of the pairs of near leaves
// become one leaf each, and nothing else is left.
class CLeafLodReducer {
 public:
  // The leaf information outlives the reducer. Leaves pair below the distance; a threshold of 0.3 merges 70 %
  // of the pairs. The scale is that of the leaf cards of the new level.
  CLeafLodReducer(const SSylLeafInfo& sLeafInfo, float fMaxDistance, float fMergeThreshold, float fScale)
      : m_sLeafInfo(sLeafInfo),
        m_fMaxDistance(fMaxDistance),
        m_fMergeThreshold(fMergeThreshold),
        m_fScale(fScale) {}

  // Draws one random number for each pair.
  std::vector<SylLeafLodRecord> Reduce(std::span<const SylLeafLodRecord> sLeaves,
                                       SComputeContext& sContext) const;

 private:
  SylLeafLodRecord Merge(const SylLeafLodRecord& sFirst, const SylLeafLodRecord& sSecond) const;

  const SSylLeafInfo& m_sLeafInfo;
  float m_fMaxDistance;
  float m_fMergeThreshold;
  float m_fScale;
};

}  // namespace Sylvrane
