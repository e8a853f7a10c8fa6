#pragma once

#include <cstdint>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// A height below which branches don't sink.
struct SSylFloorInfo {
  static constexpr SSylSection SECTION{27000, 27001, SylEnd::Anywhere, "malformed floor info"};
  void Transfer(CTreeRecord& record);

  bool m_bFloor = false;
  float m_fFloorHeight = 0.0f;
  int32_t m_nFloorLevel = 1;  // the first branch level that it holds for
  float m_fFloorExponent = 1.0f;
  float m_fFloorScale = 1.0f;
};

}  // namespace Sylvrane
