#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "engine/trees/runtime/model/tree_record.h"

// Small sections of a model, most of them with a single value.

namespace Sylvrane {

struct SSylWindLevelInfo {
  static constexpr SSylSection SECTION{11000, 11001, SylEnd::AfterField, "malformed new wind info",
                                       "premature end of file reached parsing new wind info"};
  void Transfer(CTreeRecord& record) { record.Value(11002, m_nWindMatrixLevel); }

  int32_t m_nWindMatrixLevel = 1;  // the first branch level that sways by itself
};

struct SSylClusterInfo {
  static constexpr SSylSection SECTION{29000, 29001, SylEnd::Anywhere, "malformed cluster info"};
  void Transfer(CTreeRecord& record) { record.Value(29002, m_nClusterLevel); }

  int32_t m_nClusterLevel = 0;  // the first branch level that has a surface
};

struct SSylGlobalInfo {
  static constexpr SSylSection SECTION{74000, 74001, SylEnd::NotFirst, "malformed supplemental global info"};
  void Transfer(CTreeRecord& record) { record.Value(74002, m_fTreeRotation); }

  float m_fTreeRotation = 0.0f;  // about the vertical axis, in degrees
};

// Values that are handed out with the geometry of a part, for whoever draws it.
struct SSylGeometryInfo {
  static constexpr SSylSection SECTION{75000, 75001, SylEnd::NotFirst, nullptr};
  void Transfer(CTreeRecord& record);

  float m_fBranchValue = 0.0f;
  float m_fFrondValue = 0.0f;
  float m_fBillboardValue = 0.0f;
  bool m_bFullFronds = false;  // fronds with a profile keep all their detail at every level
};

// Eight values that are only kept, for the shaders of whoever draws the tree.
struct SSylShaderInfo {
  static constexpr SSylSection SECTION{30000, 30001, SylEnd::AfterField,
                                       "malformed standard shader support info",
                                       "premature end of file reached parsing standard shader support info"};
  void Transfer(CTreeRecord& record);

  std::array<float, 8> m_afValues{1.0f, 1.0f, 1.0f, 1.0f, 0.5f, 1.0f, 1.0f, 0.5f};
};

// A text that the maker of the model left in it. An empty one isn't written. Answers whether it was its turn.
bool TransferUserData(CTreeRecord& record, std::string& strUserData);

}  // namespace Sylvrane
