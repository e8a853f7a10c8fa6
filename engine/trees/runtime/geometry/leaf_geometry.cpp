/*
 * Keeps a tree's leaves as parallel arrays for each level of detail, and makes the cards and
 * meshes they are drawn with. Init comes first: it reads the textures, then fills the levels,
 * dropping leaves whose texture is unknown. A map index is twice the texture number, plus one for
 * the mirrored picture, and a card index is the map index times NUM_GROUPS plus the group.
 * FillLevel writes card indices by that rule and ComputeCards appends cards in the same order, so
 * the two must change together.
 */
#include "engine/trees/runtime/geometry/leaf_geometry.h"

#include <algorithm>
#include <functional>
#include <ranges>

namespace Sylvrane {
namespace {

constexpr int32_t NUM_GROUPS = SSylLeafInfo::m_nNumLeafGroups;

const SylMesh* FindMesh(const SSylLeafTexture& sTexture, std::span<const SylMesh> sMeshes) {
  // A negative index becomes a huge one in the cast and fails the range check, so it gives null
  // like a texture without a mesh.
  const auto nMesh = static_cast<size_t>(sTexture.m_nMeshIndex);
  return sTexture.m_bUseMesh && nMesh < sMeshes.size() ? &sMeshes[nMesh] : nullptr;
}

}  // namespace

void CLeafGeometry::Init(const SylLeafLods& vLeafLods, const SSylLeafInfo& sLeafInfo,
                         std::span<const SylMesh> sMeshes, float fSizeStep, SComputeContext& sContext) {
  const SSylLeafTables sTables(sLeafInfo.m_vLeafTextures.size(), m_bTextureFlip, sContext.m_cRandom);
  m_afTimeOffsets = sTables.m_afTimeOffsets;
  m_fSizeStep = fSizeStep;
  m_vTextures.clear();
  for (const SSylLeafTexture& sTexture : sLeafInfo.m_vLeafTextures) {
    const SylMesh* pMesh = FindMesh(sTexture, sMeshes);
    // ComputeCards makes that many vertices.
    const size_t nVertices = 4 + (pMesh ? pMesh->m_vVertices.size() : 0);
    // Levels times two map indices times groups times vertices, paid before anything of that size
    // is made.
    sContext.m_cBudget.Spend(vLeafLods.size() * 2 * NUM_GROUPS * nVertices);
    // The table holds a plain and a mirrored entry for each texture: texture 3 finds its own at 6
    // and 7. The index counts the textures stored so far.
    const auto* pTexCoords = &sTables.m_vTexCoords[2 * m_vTextures.size()];
    m_vTextures.push_back(
        {sTexture.m_vOrigin, sTexture.m_vDimensions, pMesh, {pTexCoords[0], pTexCoords[1]}});
  }
  sContext.m_cBudget.Spend(vLeafLods.size(), sizeof(SLodGeometry));
  m_vLevels.assign(vLeafLods.size(), {});
  for (size_t i = 0; i < m_vLevels.size(); ++i) {
    sContext.m_cBudget.Spend(vLeafLods[i].size());
    FillLevel(m_vLevels[i], vLeafLods[i]);
  }
}

void CLeafGeometry::FillLevel(SLodGeometry& sLevel, const std::vector<SylLeafLodRecord>& vLeaves) const {
  // Nothing can draw a leaf without a texture.
  auto vDrawn = vLeaves | std::views::filter([this](const SylLeafLodRecord& sLeaf) {
                  return sLeaf.m_ucMapIndex / 2u < m_vTextures.size();
                });
  // Each array is filled through the same filter, so entry i means the same leaf in all of them.
  // The reserve is an upper limit, as leaves may drop out.
  const auto Collect = [&](auto& vValues, auto Value) {
    vValues.reserve(vLeaves.size());
    for (const SylLeafLodRecord& sLeaf : vDrawn) vValues.push_back(std::invoke(Value, sLeaf));
  };
  Collect(sLevel.m_vMapIndices, &SylLeafLodRecord::m_ucMapIndex);
  Collect(sLevel.m_vCardIndices, [](const SylLeafLodRecord& sLeaf) {
    // The remainder keeps a large group number from reaching into the cards of the next map index.
    return sLeaf.m_ucMapIndex * NUM_GROUPS + sLeaf.m_ucGroupIndex % NUM_GROUPS;
  });
  Collect(sLevel.m_vCenters, &SylLeafLodRecord::m_cPosition);
  Collect(sLevel.m_vColors, &SylLeafLodRecord::m_aulColors);
  // With static lighting these four arrays stay empty.
  if (!m_bStaticLighting) {
    Collect(sLevel.m_vNormals, &SylLeafLodRecord::m_acNormals);
    Collect(sLevel.m_vCornerVectorsB, &SylLeafLodRecord::m_acCornerVectorsB);
    Collect(sLevel.m_vCornerVectorsC, &SylLeafLodRecord::m_acCornerVectorsC);
    Collect(sLevel.m_vDimming, [](const SylLeafLodRecord& sLeaf) { return sLeaf.m_ucDimming / 255.0f; });
  }
  sLevel.m_sWind.m_nMethod = m_nWindMethod;
  // The same filtered leaves as above, so that wind points and centres pair up when ComputeCards
  // bends them.
  for (const SylLeafLodRecord& sLeaf : vDrawn) {
    m_cWindEngine.AddPoint(sLevel.m_sWind, sLeaf.m_cPosition, sLeaf.m_afWindWeights, sLeaf.m_anWindGroups);
  }
}

void CLeafGeometry::InitTexCoords(size_t nTexture, const SylTexCorners& afCorners) {
  if (nTexture >= m_vTextures.size()) return;
  const SylTexCorners c = m_bTextureFlip ? FlipTexCorners(afCorners) : afCorners;
  // The mirrored set exchanges the first coordinates of left and right corners and leaves the
  // second ones: 1, 0, 0, 1 becomes 0, 1, 1, 0. Cards that are already built keep their old copy.
  m_vTextures[nTexture].m_aafTexCoords = {c, {c[2], c[1], c[0], c[3], c[6], c[5], c[4], c[7]}};
  m_vTextures[nTexture].m_bInCommonTexture = true;
}

void CLeafGeometry::Transform(const SylMatrix& cMatrix) {
  for (SLodGeometry& sLevel : m_vLevels) {
    for (SylVec3& cCenter : sLevel.m_vCenters) cCenter = cCenter * cMatrix;
    sLevel.m_sWind.Transform(cMatrix);
  }
  // Only m[0] enters the sizes, so it must carry the scale that the centres get. Cards built
  // earlier keep their size.
  for (STexture& sTexture : m_vTextures) sTexture.m_cDimensions = sTexture.m_cDimensions * cMatrix.m[0];
}

// The farthest that a leaf reaches from its centre, however it is turned.
float CLeafGeometry::Radius(const STexture& sTexture) {
  const auto [fWidth, fHeight, fDepth] = sTexture.m_cDimensions;
  float fRadius = 0.0f;
  if (sTexture.m_pMesh) {
    // The same measure by which ComputeCards scales a mesh, the larger of width and height.
    const float fSize = std::max(fWidth, fHeight);
    for (const SylMeshVertex& sVertex : sTexture.m_pMesh->m_vVertices) {
      fRadius = std::max(fRadius, FastSqrt(Dot(sVertex.m_cPosition, sVertex.m_cPosition)) * fSize);
    }
    return fRadius;
  }
  // The pivot is the point of the card that sits on the leaf's centre. A card 4 wide and 3 high
  // with its origin at (0, 0) has radius 5.
  const SylVec3 cPivot{sTexture.m_cOrigin.x * fWidth, sTexture.m_cOrigin.y * fHeight, 0.0f};
  for (const SylVec3& cCorner : {SylVec3{}, {fWidth, 0, 0}, {fWidth, fHeight, 0}, {0, fHeight, 0}}) {
    const SylVec3 c = cCorner - cPivot;
    fRadius = std::max(fRadius, FastSqrt(Dot(c, c)));
  }
  return fRadius;
}

SylRegion CLeafGeometry::ComputeExtents() const {
  SylRegion cRegion;
  if (m_vLevels.empty()) return cRegion;
  std::vector<float> vRadii(m_vTextures.size());
  std::ranges::transform(m_vTextures, vRadii.begin(), Radius);
  const SLodGeometry& sLevel = m_vLevels[0];
  for (size_t i = 0; i < sLevel.m_vCenters.size(); ++i) {
    // FillLevel has dropped leaves without a texture, so the index is in range. The box holds the
    // leaf in any orientation, and the first level draws at scale 1, so the radius needs no size
    // step.
    const float r = vRadii[sLevel.m_vMapIndices[i] / 2];
    cRegion =
        cRegion.Union({sLevel.m_vCenters[i] - SylVec3{r, r, r}, sLevel.m_vCenters[i] + SylVec3{r, r, r}});
  }
  return cRegion;
}

void CLeafGeometry::ComputeCards(size_t nLevel, float fAngleA, float fAngleB) {
  if (nLevel >= m_vLevels.size()) return;
  SLodGeometry& sLevel = m_vLevels[nLevel];
  // The centres bend at every call, but a level's cards are built once; the two angles matter only
  // in the call that builds them.
  m_cWindEngine.Bend(sLevel.m_sWind, sLevel.m_vCenters);
  if (!sLevel.m_vCards.empty()) return;

  // With a size step of 0.1 the third level draws its leaves at 1.2 times their size, which can
  // make up for there being fewer.
  const float fScale = static_cast<float>(nLevel) * m_fSizeStep + 1.0f;
  for (size_t nMapIndex = 0; nMapIndex < 2 * m_vTextures.size(); ++nMapIndex) {
    const SLeafCard sFlat = MakeCard(nMapIndex, fScale);
    // One card for each group. The card index in FillLevel relies on there being NUM_GROUPS
    // offsets.
    for (const float fTimeOffset : m_afTimeOffsets) {
      const size_t nCard = sLevel.m_vCards.size();
      // The added 1 keeps the first map index from losing its offset: an offset of 0.5 gives
      // phases 0.5, 1, 1.5 and so on.
      const float fPhase = static_cast<float>(nMapIndex + 1) * fTimeOffset;
      SLeafCard& sCard = sLevel.m_vCards.emplace_back(sFlat);
      const SylFrame cFrame = m_cWindEngine.OrientLeafCard(fAngleA, fAngleB, nCard, fPhase);
      // The corners are relative to the pivot, so the card turns about the leaf's centre.
      for (SylVec3& cCorner : sCard.m_acCorners) cCorner = cCorner * cFrame;
      if (m_vTextures[nMapIndex / 2].m_pMesh) {
        sCard.m_sMesh =
            MakeMesh(m_vTextures[nMapIndex / 2], nMapIndex % 2 != 0,
                     std::max(sCard.m_fWidth, sCard.m_fHeight), m_cWindEngine.RockLeaf(nCard, fPhase));
      }
    }
  }
}

// The card of a map index before it turns: upright, across the x axis.
SLeafCard CLeafGeometry::MakeCard(size_t nMapIndex, float fScale) const {
  const STexture& sTexture = m_vTextures[nMapIndex / 2];
  const bool bMirrored = nMapIndex % 2 != 0;
  const auto [fOriginX, fOriginY, fOriginZ] = sTexture.m_cOrigin;
  SLeafCard sCard;
  sCard.m_fWidth = fScale * sTexture.m_cDimensions.x;
  sCard.m_fHeight = fScale * sTexture.m_cDimensions.y;
  sCard.m_fPivotX = bMirrored ? fOriginX : 1.0f - fOriginX;
  sCard.m_fPivotY = fOriginY;
  // Taken at the first card of this map index; the groups share the result, since ComputeCards
  // copies the flat card for each.
  sCard.m_fAngleA = CWindEngine::LeafAngleA(nMapIndex * NUM_GROUPS);
  sCard.m_fAngleB = CWindEngine::LeafAngleB(nMapIndex * NUM_GROUPS);
  sCard.m_afTexCoords = sTexture.m_aafTexCoords[nMapIndex % 2];

  // Mirroring moves the pivot to the other side along with the picture. Width 4 and origin 0.25
  // reach from 3 to -1, mirrored from 1 to -3.
  const float fOrigin = bMirrored ? 1.0f - fOriginX : fOriginX;
  const float fLeft = (1.0f - fOrigin) * sCard.m_fWidth;
  const float fRight = -fOrigin * sCard.m_fWidth;
  const float fTop = (1.0f - fOriginY) * sCard.m_fHeight;
  const float fBottom = -fOriginY * sCard.m_fHeight;
  // Top left, top right, bottom right, bottom left, with left at positive y: the order of the
  // corners in SylTexCorners, so that entry i of both belongs together.
  sCard.m_acCorners = {{{0, fLeft, fTop}, {0, fRight, fTop}, {0, fRight, fBottom}, {0, fLeft, fBottom}}};
  return sCard;
}

SLeafCard::SMesh CLeafGeometry::MakeMesh(const STexture& sTexture, bool bMirrored, float fScale,
                                         const SylFrame& cFrame) {
  const SylTexCorners& c = sTexture.m_aafTexCoords[bMirrored ? 1 : 0];
  // The mirrored coordinates have left and right exchanged: a mesh shows its picture as it is.
  const float fFrom = c[bMirrored ? 0 : 4], fTo = c[bMirrored ? 4 : 0];
  SLeafCard::SMesh sMesh;
  for (const SylMeshVertex& sVertex : sTexture.m_pMesh->m_vVertices) {
    sMesh.m_vPositions.push_back(sVertex.m_cPosition * fScale * cFrame);
    // The vectors turn with the leaf but are not scaled, so they keep their length.
    for (size_t i = 0; i < 3; ++i) sMesh.m_avVectors[i].push_back(sVertex.m_acVectors[i] * cFrame);
    const auto [u, v] = sVertex.m_cTexCoord;
    // In a common texture, the mesh's own coordinates are stretched over its picture: between 0.25
    // and 0.5, a u of 0.5 lands at 0.375. Otherwise they are used as they are.
    sMesh.m_vTexCoords.push_back(sTexture.m_bInCommonTexture
                                     ? SylVec2{fFrom + (fTo - fFrom) * u, c[5] + (c[1] - c[5]) * v}
                                     : sVertex.m_cTexCoord);
  }
  // The vertices keep their order, so the mesh's indices still fit.
  sMesh.m_sIndices = sTexture.m_pMesh->m_vIndices;
  return sMesh;
}

}  // namespace Sylvrane
