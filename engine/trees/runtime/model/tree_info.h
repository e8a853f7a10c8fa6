#pragma once

#include <string>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// The settings of a tree as a whole. Their section also holds the branch levels, so the tree engine opens it
// and transfers both.
struct SSylTreeInfo {
  static constexpr SSylSection SECTION{1002, 1003, SylEnd::AfterField, "malformed general tree information"};
  void Transfer(CTreeRecord& record);

  std::string m_strText;         // file name of the branch texture
  float m_fValue2001 = 1100.0f;  // only kept
  float m_fValue2003 = 100.0f;   // only kept
  int32_t m_nSeed = 1200;
  float m_fSize = 50.0f;
  float m_fSizeVariance = 0.0f;
  int32_t m_nSrandSeed = 444;  // of the flares; stored in a section of its own
};

}  // namespace Sylvrane
