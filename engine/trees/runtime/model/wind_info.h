#pragma once

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// How far and how strongly the wind rocks the leaves of a tree.
struct SSylGeneralWindInfo {
  static constexpr SSylSection SECTION{1011, 1012, SylEnd::AfterField, "malformed general wind information"};
  void Transfer(CTreeRecord& record);

  SylVec3 m_vWindRocking{0.5f, 0.5f, 0.0f};
  SylVec3 m_vWindRockingLimits{-22.5f, 22.5f, 1.0f};  // only kept
  float m_fWindStrength = 0.25f;
};

}  // namespace Sylvrane
