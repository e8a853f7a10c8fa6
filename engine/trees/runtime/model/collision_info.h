#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// A simple body that stands for a part of a tree in collisions.
struct SSylCollisionObject {
  enum EType : int32_t { Sphere, Cylinder, Box };

  void Transfer(CTreeRecord& record);
  bool TransferSupplement(CTreeRecord& record);

  EType m_eType = Sphere;
  SylVec3 m_cPosition;
  SylVec3 m_cDimensions;                    // radius; radius and height; or extents
  std::array<float, 3> m_afSupplemental{};  // only kept
};

// All such bodies of a tree.
struct SSylCollisionInfo {
  static constexpr SSylSection SECTION{12000, 12001, SylEnd::AfterField, "malformed collision object info",
                                       "premature end of file reached parsing collision object info"};
  void Transfer(CTreeRecord& record);

  // The rest is in a later section, which counts only in a model that has the first.
  bool TransferSupplement(CTreeRecord& record);

  // Moves the objects, and scales them by the diagonal of the matrix: round ones by its first element alone.
  void Transform(const SylMatrix& cMatrix);

  std::vector<SSylCollisionObject> m_vObjects;
};

}  // namespace Sylvrane
