#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/trees/runtime/model/random.h"
#include "engine/trees/runtime/model/tree_record.h"

namespace Sylvrane {

// One picture that leaves show, and how the leaves that show it look.
struct SSylLeafTexture {
  static constexpr SSylSection SECTION{0, 1008, SylEnd::Anywhere, "malformed single leaf information"};
  void Transfer(CTreeRecord& record);
  bool TransferMesh(CTreeRecord& record);

  bool m_bValue4000 = false;  // a flagged texture: drawn only where the placement test of its tree passes
  SylVec3 m_vValue4001{0.8f, 0.8f, 0.8f};  // base colour
  float m_fBlend = 0.2f;  // how far a leaf faces its own way, and how much its brightness varies
  std::string m_strFilename;
  SylVec3 m_vOrigin{0.5f, 1.0f, 0.0f};          // of the card, as a fraction of its size
  SylVec3 m_vRelativeSize{0.12f, 0.12f, 0.0f};  // of the card, as a fraction of the tree's size
  SylVec3 m_vDimensions{10.0f, 10.0f, 0.0f};    // of the card

  bool m_bUseMesh = false;  // a mesh takes the card's place
  int32_t m_nMeshIndex = 0;
  float m_fMeshDirectionBlend = 0.0f;
  float m_fMeshRandomRotation = 0.0f;  // up to this many degrees either way
};

// Where the leaves of a tree sit and how they are shaded.
struct SSylLeafInfo {
  static constexpr SSylSection SECTION{1004, 1005, SylEnd::AfterField, "malformed general leaf information"};
  void Transfer(CTreeRecord& record);

  // Sections of their own; each answers whether it was its turn.
  bool TransferNormalSmoothing(CTreeRecord& record);
  bool TransferLeafMeshes(CTreeRecord& record);

  bool m_bDimming = true;  // leaves are darkened by their place in the tree
  float m_fDimmingScale = 1.0f;
  int32_t m_nDimmingDepth = 1;         // branch levels that take part in it
  int32_t m_nLeafSpacingMode = 2;      // leaves keep a distance from those of their branch (1) or tree (2)
  float m_fLeafLodRadiusScale = 0.5f;  // that distance, as a share of the largest leaf
  std::vector<SSylLeafTexture> m_vLeafTextures;

  // Flagged textures need an ancestor beyond this position, or, if negative, before its opposite.
  float m_fPlacementThreshold = 0.75f;
  float m_fPlacementProbability = 0.8f;
  int32_t m_nPlacementDepth = 1;  // branch levels up to that ancestor

  bool m_bPlacementFlag = false;    // the corner normals of a leaf are bent
  float m_fPlacementValue = 30.0f;  // by this many degrees

  static constexpr int32_t m_nNumLeafGroups = 3;  // leaves of one group move alike
};

// Two values that are only kept, for the models that have them.
struct SSylLeafPlacementInfo {
  static constexpr SSylSection SECTION{24000, 24001, SylEnd::InOrder,
                                       "malformed supplemental leaf placement info"};
  void Transfer(CTreeRecord& record);

  float m_fLeafPlacementValue = 0.0f;
  int32_t m_nLeafPlacementValue = 0;
};

// What the leaf cards of a tree start from when it is computed.
struct SSylLeafTables {
  SSylLeafTables(size_t nTextures, bool bTextureFlip, SylRandomSource& cRandom);

  std::array<float, SSylLeafInfo::m_nNumLeafGroups> m_afTimeOffsets;
  // The four corners (s, t) of each texture, twice: as it is and mirrored.
  std::vector<std::array<float, 8>> m_vTexCoords;
};

}  // namespace Sylvrane
