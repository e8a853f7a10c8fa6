/*
 * Reads or writes the placement of extra children and their branch settings, which lie in two
 * places: a main section behind 40006 and a supplement after it.
 */
#include "engine/trees/runtime/model/root_support.h"

namespace Sylvrane {

void CRootSupport::Transfer(CTreeRecord& record) {
  record.Value(40002, m_nRootLevel);
  record.Value(40003, m_fRootRangeStart);
  record.Value(40004, m_fRootRangeEnd);
  record.Value(40005, m_fRootFrequency);
  if (record.Token(40006)) {
    record.Ordered("malformed branch data", [&] { record.Section(m_sBranchInfo); });
  }

  static constexpr SSylSection SUPPLEMENT{40007, 40008, SylEnd::NotFirst,
                                          "malformed supplemental branch information"};
  record.Section(SUPPLEMENT, [&] {
    record.Value(15003, m_sBranchInfo.m_asTexLayers[0].m_fTwist);
    record.Value(15002, m_sBranchInfo.m_asTexLayers[0].m_bRandomVOffset);
    m_sBranchInfo.TransferFlares(record);
    // Reading has to offer these fields every time, as only the data tells whether they are there;
    // writing leaves them out without a light seam.
    if (record.Reading() || m_sBranchInfo.m_bLightSeam) m_sBranchInfo.TransferLightSeam(record);
    m_sBranchInfo.TransferSupplement(record);
  });
}

}  // namespace Sylvrane
