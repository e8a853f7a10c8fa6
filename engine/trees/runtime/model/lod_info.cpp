/*
 * Carries the settings for levels of detail to and from a model. The mode, distances and leaf
 * growth lie directly in the section, while those for making branch and leaf levels lie in a
 * nested one.
 */
#include "engine/trees/runtime/model/lod_info.h"

namespace Sylvrane {

void SSylLodInfo::Transfer(CTreeRecord& record) {
  record.Value(9002, m_nMode);
  record.Value(9003, m_fNear);
  record.Value(9004, m_fFar);
  record.Value(9009, m_fLeafSizeStep);

  static constexpr SSylSection LEVELS{9005, 9006, SylEnd::AfterField, "malformed engine lod data"};
  // The answer isn't needed: without this section the defaults stay.
  record.Section(LEVELS, [&] {
    if (record.Token(9007)) record.LevelCount(m_nNumBranchLodLevels);
    record.Value(9008, m_fBranchLodLastFraction);
    record.Value(9010, m_fLeafLodClusterFactor);
    if (record.Token(9011)) record.LevelCount(m_nNumLeafLodLevels);
    record.Value(9012, m_fBranchLodFirstFraction);
    record.Value(9013, m_fBranchLodRandomMix);
    record.Value(9014, m_fBranchLodTopFraction);
  });
}

}  // namespace Sylvrane
