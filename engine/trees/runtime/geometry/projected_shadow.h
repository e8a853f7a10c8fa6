#pragma once

#include <string>

#include "engine/trees/runtime/geometry/indexed_geometry.h"
#include "engine/trees/runtime/model/tree_record.h"
#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

// A shadow map that lies over the whole tree, projected along two axes.
class CProjectedShadow {
 public:
  static constexpr size_t TEX_LAYER = 7;

  static constexpr SSylSection SECTION{18000, 18001, SylEnd::AfterField, "malformed frond info (token %d)"};
  void Transfer(CTreeRecord& record);

  // Gives every vertex its place on the shadow map, for a tree of this centre and radius. The corners are
  // those of the map in a common texture, or null.
  void ComputeTexCoords(CIndexedGeometry& cGeometry, const SylVec3& cCenter, float fRadius,
                        const SylTexCorners* pCorners) const;

  SylVec3 m_vAxisU;
  SylVec3 m_vAxisV;
  SylVec3 m_vAxisW;  // only kept
  std::string m_strShadowMap;
};

}  // namespace Sylvrane
