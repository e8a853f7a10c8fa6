/*
 * Lists the fields of a tree's general settings once, for both directions.
 */
#include "engine/trees/runtime/model/tree_info.h"

#include "engine/trees/runtime/model/random.h"

namespace Sylvrane {

void SSylTreeInfo::Transfer(CTreeRecord& record) {
  record.Value(2000, m_strText);
  record.Value(2001, m_fValue2001);
  record.Unused(2002, false);
  record.Value(2003, m_fValue2003);
  // The copy keeps the present seed at hand for ChooseSeed: a stored 1 leaves a present 1200 as it
  // is.
  if (int32_t nSeed = m_nSeed; record.Value(2005, nSeed)) m_nSeed = ChooseSeed(nSeed, m_nSeed);
  record.Value(2006, m_fSize);
  record.Unused(2004, 0);
  record.Value(2007, m_fSizeVariance);
}

}  // namespace Sylvrane
