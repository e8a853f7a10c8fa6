#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

struct SylMeshVertex {
  static constexpr SSylSection SECTION{71005, 71011, SylEnd::AfterField, "malformed mesh info"};
  void Transfer(CTreeRecord& record);

  SylVec3 m_cPosition;
  std::array<SylVec3, 3> m_acVectors;  // directions that turn with the leaf
  SylVec2 m_cTexCoord;                 // within the card's picture
};

// A small shape that leaves can have in place of a flat card.
struct SylMesh {
  static constexpr SSylSection SECTION{71002, 71014, SylEnd::AfterField, "malformed mesh info"};
  void Transfer(CTreeRecord& record);

  std::string m_strName;
  std::vector<SylMeshVertex> m_vVertices;
  std::vector<int32_t> m_vIndices;  // as the model gives them: they can name vertices that don't exist
};

// The section of all meshes of a model. Answers whether it was its turn.
bool TransferMeshes(CTreeRecord& record, std::vector<SylMesh>& vMeshes);

}  // namespace Sylvrane
