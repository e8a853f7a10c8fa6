/*
 * Turns the place where a child branch would start into a finished leaf record at the end of the
 * caller's list. The constructor sorts the texture maps and sets up a store of leaf centres for
 * each distance to be kept. PlaceLeafChild works out a centre; PlaceLeaf picks a map, drops the
 * leaf if another is too near, and fills in the rest. Most draws share the context's one random
 * source, so adding, dropping or reordering one changes the leaves that follow. Spacing within a
 * branch counts on StartBranch being called before that branch's leaves.
 */
#include "engine/trees/runtime/geometry/leaf_placement.h"

#include <algorithm>
#include <cmath>

#include "engine/trees/runtime/geometry/lighting_engine.h"
#include "engine/trees/runtime/model/branch_info.h"

namespace Sylvrane {
namespace {

constexpr SylVec3 UP{0.0f, 0.0f, 1.0f};

constexpr uint64_t SPACING_COST = 64;  // of a leaf, for each distance that is kept

enum SpacingMode : int32_t { WithinBranch = 1, WithinTree = 2 };

float SpacingOf(const SSylLeafTexture& sTexture, const SSylLeafInfo& sInfo) {
  return std::max(sTexture.m_vDimensions.x, sTexture.m_vDimensions.y) * sInfo.m_fLeafLodRadiusScale;
}

SylVec3 Mix(const SylVec3& a, const SylVec3& b, float f) {
  return a + (b - a) * f;
}

// The frame of a leaf: its rows point to the side, up and outward.
SylFrame FaceOutward(const SylVec3& cOutward) {
  // The product vanishes if cOutward is parallel to UP, which the length test below sorts out.
  // Otherwise an outward (1, 0, 0) gives the side (0, -1, 0) and the up row (0, 0, 1).
  const SylVec3 cSide = Normalize(Cross(cOutward, UP));
  if (FastSqrt(Dot(cSide, cSide)) >= 0.5f) return {{cSide, Normalize(Cross(cSide, cOutward)), cOutward}};
  // A leaf that lies flat has its upper edge on the side that it leans away from, however little.
  const float fLean = std::hypot(cOutward.x, cOutward.y);
  const SylVec3 cUp =
      fLean > 0.0f ? SylVec3{-cOutward.x / fLean, -cOutward.y / fLean, 0.0f} : SylVec3{-1.0f, 0.0f, 0.0f};
  return {{Normalize(Cross(cOutward, cUp)), cUp, cOutward}};
}

void SetCorner(const SylFrame& cFrame, size_t i, SylLeafLodRecord& sLeaf) {
  sLeaf.m_acCornerVectorsB[i] = cFrame.m_acRows[0];
  sLeaf.m_acCornerVectorsC[i] = cFrame.m_acRows[1];
  sLeaf.m_acNormals[i] = cFrame.m_acRows[2];
}

// Bends the corners apart, so that light falls on a flat card as on a tuft of leaves.
void BendCorners(const SylFrame& cFrame, float fDegrees, SylLeafLodRecord& sLeaf) {
  struct {
    float m_fTurn, m_fHeight;
  } constexpr CORNERS[] = {{-1.0f, 1.0f}, {1.0f, 1.0f}, {1.0f, -1.0f}, {-1.0f, -1.0f}};
  for (size_t i = 0; i < std::size(CORNERS); ++i) {
    const auto [fTurn, fHeight] = CORNERS[i];
    const SylVec3 cTurned = (SylFrame::Rotation(AXIS_Y, fTurn * fDegrees) * cFrame).m_acRows[2];
    // At 30 degrees each corner turns by 30 to its side, then goes 0.3 of the way towards straight
    // up for the first two corners and straight down for the last two.
    SetCorner(FaceOutward(Normalize(Mix(cTurned, UP * fHeight, fDegrees / 100.0f))), i, sLeaf);
  }
}

}  // namespace

CLeafPlacement::CLeafPlacement(SComputeContext& sContext, float fTreeSize,
                               std::vector<SylLeafLodRecord>& vLeaves)
    : m_sContext(sContext),
      m_sInfo(*sContext.m_sBranches.m_pLeafInfo),
      m_fTreeSize(fTreeSize),
      m_vLeaves(vLeaves) {
  const auto& vTextures = m_sInfo.m_vLeafTextures;
  const int32_t nMode = m_sInfo.m_nLeafSpacingMode;
  for (uint32_t i = 0; i < vTextures.size(); ++i) {
    auto& vMaps = m_avMaps[vTextures[i].m_bValue4000];
    // Texture 3 gives maps 6 and 7; PlaceLeaf halves the map to get back to the texture.
    vMaps.push_back(2 * i);
    vMaps.push_back(2 * i + 1);

    const float fDistance = SpacingOf(vTextures[i], m_sInfo);
    // A distance of 0 gets no store, since CLeafSpacing divides by it. Textures with equal
    // distances share one.
    const bool bKept = (nMode == WithinBranch || nMode == WithinTree) && fDistance > 0.0f;
    if (bKept && FindSpacing(fDistance) == nullptr) m_vSpacings.emplace_back(fDistance);
  }
}

void CLeafPlacement::PlaceLeafChild(const CBranch& cBranch, const SBranchStart& sStart) {
  const SSylBranchInfo& sLevel = m_sContext.m_sBranches.m_pBranchInfos->back();
  SylRandomSource& cRandom = m_sContext.m_cRandom;
  // The leaf sits one segment's length from the branch: a length of 0.2, a tree size of 50 and 5
  // segments put it 2 units away.
  const float fLength = sLevel.m_cLength.EvaluateWithVariance(sStart.m_fPercent, false, cRandom) *
                        m_fTreeSize / static_cast<float>(sLevel.m_nSegments);
  const SylFrame cFrame =
      SylFrame::Rotation(AXIS_Y, 60.0f) * sStart.RolledFrame(cRandom.Range(-180.0f, 180.0f));
  const SylVec3 cWay = cFrame.m_acRows[0] * fLength;
  // Stops a length that is infinite, not a number or too large to square before it reaches the
  // spacing cells.
  if (std::isfinite(Dot(cWay, cWay))) PlaceLeaf(cBranch, sStart, sStart.m_cPosition + cWay);
}

void CLeafPlacement::PlaceLeaf(const CBranch& cBranch, const SBranchStart& sStart, const SylVec3& cCenter) {
  const std::optional<uint32_t> oMap = ChooseMap(cBranch, sStart.m_fPercent);
  if (!oMap) return;
  const SSylLeafTexture& sTexture = m_sInfo.m_vLeafTextures[*oMap / 2];
  if (!PassesLeafSpacing(cCenter, sTexture)) return;
  m_sContext.m_cBudget.Spend(m_vSpacings.size(), SPACING_COST);
  // Each store gets every placed leaf, whatever its texture, so a leaf has the same index there as
  // in m_vLeaves if that list began empty. StartBranch relies on this, so nothing may leave the
  // method between here and the push_back.
  for (CLeafSpacing& cSpacing : m_vSpacings) cSpacing.Add(cCenter);

  SylRandomSource& cRandom = m_sContext.m_cRandom;
  SylLeafLodRecord sLeaf;
  sLeaf.m_cPosition = cCenter;
  sLeaf.m_ucMapIndex = *oMap;
  sLeaf.m_ucDimming = ComputeDimming(cBranch, sStart.m_fPercent);
  sLeaf.m_ucGroupIndex = static_cast<uint8_t>(static_cast<int32_t>(cRandom.Range(0.0f, 10000.0f)) %
                                              SSylLeafInfo::m_nNumLeafGroups);
  sLeaf.m_afWindWeights = {Clamp01(sStart.m_afWindWeights[0]), Clamp01(sStart.m_afWindWeights[1])};
  sLeaf.m_anWindGroups = sStart.m_anWindMatrices;

  const SylVec3 cDirection = Normalize(cCenter - sStart.m_cPosition);
  const SylFrame cFrame =
      FrameOf(sTexture, ReferenceDirection(cBranch, sStart.m_fPercent, cCenter), cDirection);
  if (m_sInfo.m_bPlacementFlag && !sTexture.m_bUseMesh) {
    BendCorners(cFrame, m_sInfo.m_fPlacementValue, sLeaf);
  } else {
    for (size_t i = 0; i < sLeaf.m_acNormals.size(); ++i) SetCorner(cFrame, i, sLeaf);
  }

  // One draw for all three channels shifts them alike. m_fBlend serves twice: here as the spread,
  // in FrameOf as the weight of the leaf's own direction.
  const float fBrighter = cRandom.Range(-sTexture.m_fBlend, sTexture.m_fBlend);
  const SylVec3 cColor = sTexture.m_vValue4001 + SylVec3{fBrighter, fBrighter, fBrighter};
  sLeaf.m_aulColors.fill(SylScaleClampColor(cColor, sLeaf.m_ucDimming));
  m_vLeaves.push_back(sLeaf);
}

std::optional<uint32_t> CLeafPlacement::ChooseMap(const CBranch& cBranch, float fPercent) {
  // Without flagged textures the test is skipped along with its draw. If it passes, only flagged
  // maps are in question, otherwise only plain ones, and an empty list means no leaf.
  const bool bFlagged = !m_avMaps[true].empty() && PassesFlaggedTextureTest(cBranch, fPercent);
  const auto& vMaps = m_avMaps[bFlagged];
  if (vMaps.empty()) return {};
  const float fDrawn = m_sContext.m_cRandom.Range(0.0f, bFlagged ? 100000.0f : 1000000.0f);
  return vMaps[static_cast<size_t>(fDrawn) % vMaps.size()];
}

bool CLeafPlacement::PassesFlaggedTextureTest(const CBranch& cBranch, float fPercent) {
  const int32_t nDepth = m_sInfo.m_nPlacementDepth;
  const float fPlace = nDepth > 0 ? cBranch.Ancestor(nDepth - 1).m_fPercent : fPercent;
  const float fThreshold = m_sInfo.m_fPlacementThreshold;
  // The sign picks the side: 0.7 takes places above 0.7, and -0.3 those below 0.3. Only these go
  // on to draw against the probability.
  const bool bBeyond = fThreshold >= 0.0f ? fPlace > fThreshold : fPlace < -fThreshold;
  return bBeyond && m_sInfo.m_fPlacementProbability >= m_sContext.m_cRandom.Range(0.0f, 1.0f);
}

CLeafSpacing* CLeafPlacement::FindSpacing(float fDistance) {
  m_sContext.m_cBudget.Spend(m_vSpacings.size(), 1);
  const auto p = std::ranges::find(m_vSpacings, fDistance, &CLeafSpacing::Distance);
  return p != m_vSpacings.end() ? &*p : nullptr;
}

bool CLeafPlacement::PassesLeafSpacing(const SylVec3& cCenter, const SSylLeafTexture& sTexture) {
  const CLeafSpacing* pSpacing = FindSpacing(SpacingOf(sTexture, m_sInfo));
  const size_t nFirst = m_sInfo.m_nLeafSpacingMode == WithinBranch ? m_nFirstOfBranch : 0;
  return pSpacing == nullptr || pSpacing->IsFree(cCenter, nFirst, m_sContext.m_cBudget);
}

// Leaves deep in the tree are darker.
uint8_t CLeafPlacement::ComputeDimming(const CBranch& cBranch, float fPercent) const {
  if (!m_sInfo.m_bDimming) return 255;
  float fLight = fPercent;
  const CBranch* p = &cBranch;
  // Stops at the root, whose own place doesn't count. At depth 1, a leaf at 0.5 on a branch that
  // starts at 0.8 gets 0.4; a dimming scale of 0.5 then lifts that to 0.7, stored as 178.
  for (int32_t i = 0; i < m_sInfo.m_nDimmingDepth && p->m_pParent != nullptr; ++i, p = p->m_pParent) {
    fLight *= p->m_fPercent;
  }
  fLight += (1.0f - fLight) * (1.0f - m_sInfo.m_fDimmingScale);
  return static_cast<uint8_t>(Clamp01(fLight) * 255.0f);
}

// Outward from the branches that the leaf belongs to.
SylVec3 CLeafPlacement::ReferenceDirection(const CBranch& cBranch, float fPercent,
                                           const SylVec3& cCenter) const {
  const int32_t nDepth = m_sInfo.m_nDimmingDepth;
  if (nDepth <= 0) {
    const auto nLast = static_cast<float>(cBranch.m_vVertices.size() - 1);
    return cBranch.m_vVertices[static_cast<size_t>(Clamp01(fPercent) * nLast)].Direction();
  }
  const CBranch* p = &cBranch;
  // Depth 1 means the branch itself, 2 its parent. A depth that reaches past the root falls back
  // to the leaf's own branch, not to the root.
  for (int32_t i = 1; i < nDepth && p != nullptr; ++i) p = p->m_pParent;
  return Normalize(cCenter - (p != nullptr ? *p : cBranch).m_vVertices[0].m_cPosition);
}

SylFrame CLeafPlacement::FrameOf(const SSylLeafTexture& sTexture, const SylVec3& cReference,
                                 const SylVec3& cDirection) {
  // A blend of 0 faces the leaf along the reference, 1 along its way from the branch. A centre
  // that coincides with the start has no such way.
  const bool bOwnWay = FastSqrt(Dot(cDirection, cDirection)) >= 1e-4f;
  SylVec3 cOutward = Normalize(bOwnWay ? Mix(cReference, cDirection, sTexture.m_fBlend) : cReference);
  if (!sTexture.m_bUseMesh) return FaceOutward(cOutward);

  if (m_sContext.m_sBranches.m_pLightingEngine->m_nLeafLightingMethod == TLM_DYNAMIC) {
    cOutward = Normalize(Mix(cOutward, UP, sTexture.m_fMeshDirectionBlend));
  }
  const SylFrame cFrame = FaceOutward(cOutward);
  if (sTexture.m_fMeshRandomRotation == 0.0f) return cFrame;
  // An entry of 0.75 becomes 0.5, half of the largest turn. The table has its own counter, so
  // turning meshes doesn't shift the draws from m_cRandom.
  const float fTurn = 2.0f * m_sContext.m_cTable.Next(m_sContext.m_nLeafRotationCounter) - 1.0f;
  return SylFrame::Rotation(UP, fTurn * sTexture.m_fMeshRandomRotation) * cFrame;
}

}  // namespace Sylvrane
