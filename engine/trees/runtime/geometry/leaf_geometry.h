#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/trees/runtime/geometry/compute_context.h"
#include "engine/trees/runtime/geometry/indexed_geometry.h"
#include "engine/trees/runtime/geometry/wind_engine.h"
#include "engine/trees/runtime/model/leaf_info.h"
#include "engine/trees/runtime/model/leaf_record.h"
#include "engine/trees/runtime/model/mesh.h"
#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

// The shape of all leaves that show one picture, or its mirror image, and move alike: a flat card about the
// leaf's centre, or a mesh in its place.
struct SLeafCard {
  float m_fWidth = 0.0f;
  float m_fHeight = 0.0f;
  float m_fPivotX = 0.0f;  // the leaf's centre on the card, from 0 to 1
  float m_fPivotY = 0.0f;
  float m_fAngleA = 0.0f;  // degrees
  float m_fAngleB = 0.0f;
  SylTexCorners m_afTexCoords{};
  std::array<SylVec3, 4> m_acCorners;

  struct SMesh {
    std::vector<SylVec3> m_vPositions;
    std::vector<SylVec2> m_vTexCoords;
    std::array<std::vector<SylVec3>, 3> m_avVectors;  // as those of the vertices of a SylMesh
    std::span<const int32_t> m_sIndices;              // of the SylMesh
  };
  SMesh m_sMesh;  // empty for a flat card
};

// The leaves of a computed tree: for each level of detail where they are, how they are lit, and the cards
// that draw them.
class CLeafGeometry {
 public:
  // One level of detail. Entry i of each array that is in use belongs to leaf i.
  struct SLodGeometry {
    std::vector<int32_t> m_vMapIndices;   // twice the texture's index, plus 1 for its mirror image
    std::vector<int32_t> m_vCardIndices;  // into m_vCards
    std::vector<SylVec3> m_vCenters;
    std::vector<std::array<uint32_t, 4>> m_vColors;  // one for each corner, like the next three

    // Only without static lighting.
    std::vector<std::array<SylVec3, 4>> m_vNormals;
    std::vector<std::array<SylVec3, 4>> m_vCornerVectorsB;
    std::vector<std::array<SylVec3, 4>> m_vCornerVectorsC;
    std::vector<float> m_vDimming;  // 1 is fully lit

    SSylWindPoints m_sWind;
    std::vector<SLeafCard> m_vCards;  // none before the first ComputeCards
  };

  // The wind engine outlives the geometry. A texture flip stores second texture coordinates negated.
  CLeafGeometry(const CWindEngine& cWindEngine, bool bTextureFlip)
      : m_cWindEngine(cWindEngine), m_bTextureFlip(bTextureFlip) {}

  // Takes over the placed leaves. The meshes outlive the geometry. Each level's cards are larger than those
  // of the first by one more size step. Draws a random number for each group of leaves.
  void Init(const SylLeafLods& vLeafLods, const SSylLeafInfo& sLeafInfo, std::span<const SylMesh> sMeshes,
            float fSizeStep, SComputeContext& sContext);

  // Where a leaf texture lies in the common texture of the tree. To be called before ComputeCards.
  void InitTexCoords(size_t nTexture, const SylTexCorners& afCorners);

  // Moves the leaves, and scales them by the matrix's first element.
  void Transform(const SylMatrix& cMatrix);

  // The box around the leaves of the first level, whichever way they turn.
  SylRegion ComputeExtents() const;

  // Moves the leaves of a level by the present wind matrices, where the wind method is TWM_RUNTIME. The first
  // call for a level also makes its cards, turned by two angles in degrees.
  void ComputeCards(size_t nLevel, float fAngleA = 0.0f, float fAngleB = 0.0f);

  std::span<const SLodGeometry> Levels() const { return m_vLevels; }

  // To be set before Init.
  int32_t m_nWindMethod = TWM_NONE;
  bool m_bStaticLighting = false;

 private:
  struct STexture {
    SylVec3 m_cOrigin;      // as a fraction of the size
    SylVec3 m_cDimensions;  // of a card of the first level
    const SylMesh* m_pMesh;
    std::array<SylTexCorners, 2> m_aafTexCoords;  // as it is and mirrored
    bool m_bInCommonTexture = false;
  };

  void FillLevel(SLodGeometry& sLevel, const std::vector<SylLeafLodRecord>& vLeaves) const;
  SLeafCard MakeCard(size_t nMapIndex, float fScale) const;
  static SLeafCard::SMesh MakeMesh(const STexture& sTexture, bool bMirrored, float fScale,
                                   const SylFrame& cFrame);
  static float Radius(const STexture& sTexture);

  const CWindEngine& m_cWindEngine;
  bool m_bTextureFlip;
  float m_fSizeStep = 0.0f;
  std::array<float, SSylLeafInfo::m_nNumLeafGroups> m_afTimeOffsets{};
  std::vector<STexture> m_vTextures;
  std::vector<SLodGeometry> m_vLevels;
};

}  // namespace Sylvrane
