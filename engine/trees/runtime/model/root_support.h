#pragma once

#include <cstdint>

#include "engine/trees/runtime/model/branch_info.h"

namespace Sylvrane {

// Extra children that the branches of one level grow beside their own, such as roots at the base of a trunk.
struct CRootSupport {
  static constexpr SSylSection SECTION{40000, 40001, SylEnd::Anywhere, "malformed root support info"};
  void Transfer(CTreeRecord& record);

  SSylBranchInfo m_sBranchInfo;    // the settings of the extra children
  int32_t m_nRootLevel = 1;        // their own level; their parents' is one less
  float m_fRootRangeStart = 0.0f;  // the part of the parent that they grow from
  float m_fRootRangeEnd = 0.15f;
  float m_fRootFrequency = 0.2f;
};

}  // namespace Sylvrane
