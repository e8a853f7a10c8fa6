/*
 * Holds a model's branch and leaf settings and grows the tree from them. TransferHead reads or
 * writes the first part of a model. Compute grows the trunk with all that hangs on it, then picks
 * the branches for each level of detail and thins the leaves from level to level. Random numbers
 * come from one generator in the context, so the order of the draws is part of what makes a seed
 * give the same tree.
 */
#include "engine/trees/runtime/tree_engine.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "engine/trees/runtime/geometry/branch.h"
#include "engine/trees/runtime/geometry/leaf_reducer.h"
#include "engine/trees/runtime/model/errors.h"

namespace Sylvrane {

void CTreeEngine::TransferHead(CTreeRecord& record) {
  static constexpr std::string_view HEADER = "__SylSyt_02_";
  record.Ordered("missing begin_file token", [&] { record.Token(1000); });
  std::string strHeader(HEADER);
  record.Plain(strHeader);
  // Matters when reading, where the string may have been replaced. When writing, it still equals
  // the header.
  if (strHeader != HEADER) throw SylFileError("not a valid Sylvrane SYT file");

  static constexpr SSylSection HEAD{0, 1001, SylEnd::AfterField, "malformed Sylvrane SYT file"};
  record.Section(HEAD, [&] {
    record.Section(SSylTreeInfo::SECTION, [&] {
      m_sTreeInfo.Transfer(record);
      TransferBranchData(record, m_vBranchInfos);
    });
    record.Section(m_sLeafInfo);
    record.Section(m_sWindInfo);
  });

  const CTreeFileAccess& cFile = record.File();
  const bool bLeafLods =
      record.Reading() ? cFile.BytesLeft() >= 4 && cFile.PeekInt() == 7000 : m_bLeafLodsLoaded;
  if (bLeafLods) m_bLeafLodsLoaded = TransferLeafLods(record, m_vLeafLods);
}

void CTreeEngine::FillDefaultCurves() {
  m_cRootSupport.m_sBranchInfo.FillDefaultCurves();
  for (SSylBranchInfo& sInfo : m_vBranchInfos) sInfo.FillDefaultCurves();
}

void CTreeEngine::SyncTexLayers() {
  for (SSylBranchInfo& sInfo : m_vBranchInfos) sInfo.SyncTexLayers();
}

void CTreeEngine::SizeLeaves() {
  const float fSize = m_sTreeInfo.m_fSize;
  // Written as a negation so that a size that isn't a number returns too. The textures then keep
  // the dimensions they have.
  if (!(fSize > 0.0f)) return;
  for (SSylLeafTexture& sTexture : m_sLeafInfo.m_vLeafTextures) {
    // With a tree size of 20, a relative size of 0.05 gives 1. Earlier dimensions play no part, so
    // calling this again is harmless.
    sTexture.m_vDimensions.x = fSize * sTexture.m_vRelativeSize.x;
    sTexture.m_vDimensions.y = fSize * sTexture.m_vRelativeSize.y;
  }
}

SylLeafLods CTreeEngine::Compute(CIndexedGeometry& cBranchGeometry, SComputeContext& sContext) {
  // Of what a level has even where the model has no bytes for it; the root support is one more.
  constexpr uint64_t LEVEL_COST = 2 << 10;
  // Three branch levels and the root support cost 4 * 2048 = 8192 before anything grows.
  sContext.m_cBudget.Spend(m_vBranchInfos.size() + 1, LEVEL_COST);

  const int32_t nSeed = m_sTreeInfo.m_nSeed;
  const float fSize = m_sTreeInfo.m_fSize;
  const float fVariance = m_sTreeInfo.m_fSizeVariance;
  SBranchSettings& sSettings = sContext.m_sBranches;
  sSettings.m_pBranchInfos = &m_vBranchInfos;
  sSettings.m_pLeafInfo = &m_sLeafInfo;
  sSettings.m_pRootSupport = &m_cRootSupport;
  sSettings.m_pFloorInfo = &m_sFloorInfo;
  // Ready-made leaves are returned instead of grown ones, so growing any would be wasted.
  sSettings.m_bPlaceLeaves = !m_bLeafLodsLoaded;
  sSettings.m_bWindTaper = m_bWindTaper;
  sSettings.m_nWindMatrixLevel = m_sWindLevelInfo.m_nWindMatrixLevel;
  sSettings.m_nClusterLevel = m_sClusterInfo.m_nClusterLevel;

  // Drawn before the generator is seeded for growing; swapping the two lines would change the
  // tree. A size of 20 with a variance of 5 gives 15 to 25.
  const float fTreeSize = sContext.m_cRandom.Range(fSize - fVariance, fSize + fVariance);
  sContext.m_cRandom.SetSeed(nSeed);

  SBranchStart sStart;
  sStart.m_nSeed = nSeed;
  sStart.m_cFrame = SylFrame::Rotation({0.0f, 0.0f, 1.0f}, m_sGlobalInfo.m_fTreeRotation);
  sStart.m_anWindMatrices = {nSeed, m_sTreeInfo.m_nSrandSeed};
  CBranch cTrunk;
  std::vector<SylLeafLodRecord> vLeaves;
  cTrunk.Compute(sStart, fTreeSize, sContext, cBranchGeometry, vLeaves);
  ComputeBranchLods(cTrunk, cBranchGeometry, sContext);
  return m_bLeafLodsLoaded ? m_vLeafLods : ComputeLeafLods(std::move(vLeaves), sContext);
}

void CTreeEngine::ComputeBranchLods(CBranch& cTrunk, CIndexedGeometry& cGeometry,
                                    SComputeContext& sContext) const {
  sContext.m_cBudget.Spend(m_sLodInfo.m_nNumBranchLodLevels, sizeof(SSylStrips));
  cGeometry.SetNumLevels(m_sLodInfo.m_nNumBranchLodLevels);
  // The levels exist by now, but stay empty when no branch gave a vertex.
  if (cGeometry.NumVertices() == 0) return;
  std::vector<CBranch*> vBranches;
  cTrunk.CollectBranches(vBranches);
  float fTotal = 0.0f;
  float fHeaviest = 0.0f;
  for (const CBranch* pBranch : vBranches) {
    fTotal += std::max(0.0f, pBranch->m_fArea);
    fHeaviest = std::max(fHeaviest, pBranch->m_fArea);
  }

  // The last of the heaviest branches comes first.
  const double fLimit = double{fHeaviest} * (1.0f - m_sLodInfo.m_fBranchLodTopFraction);
  // With a heaviest area of 10 and a top fraction of 0.2, branches above 8 go to the front and
  // take no part in the random mixing. The partition is stable because the others draw their
  // random numbers in this order.
  const auto sOthers = std::ranges::stable_partition(
      vBranches, [fLimit](const CBranch* pBranch) { return pBranch->m_fArea > fLimit; });
  std::reverse(vBranches.begin(), sOthers.begin());
  for (CBranch* pBranch : sOthers) {
    const float fMix = sContext.m_cRandom.Range(0.0f, m_sLodInfo.m_fBranchLodRandomMix);
    // The mix pulls a branch towards the heaviest. An area of 4 beside a heaviest of 10 gets the
    // key 7 at a mix of 0.5.
    const double fKey = double{1.0f - fMix} * pBranch->m_fArea + double{fMix} * fHeaviest;
    pBranch->m_fLodKey = std::max(0.0f, static_cast<float>(fKey));
  }
  SylSortPointers(sOthers);

  const size_t nLevels = cGeometry.m_vLevels.size();
  for (size_t nLevel = 0; nLevel < nLevels; ++nLevel) {
    float fShare = 1.0f;
    // A single level draws the full share, which also avoids dividing by zero. Three levels from
    // 1.0 to 0.2 get 1.0, 0.6 and 0.2.
    if (nLevels > 1) {
      const float fFirst = m_sLodInfo.m_fBranchLodFirstFraction;
      fShare = fFirst + (m_sLodInfo.m_fBranchLodLastFraction - fFirst) *
                            (static_cast<float>(nLevel) / static_cast<float>(nLevels - 1));
    }
    float fDrawn = 0.0f;
    // Takes branches from the front until the share is reached, including the one that crosses it.
    // Areas of 5, 3 and 2 with a share of 0.6 draw the first two, 8 against a goal of 6.
    for (size_t i = 0; i < vBranches.size() && fDrawn < fShare * fTotal; ++i) {
      fDrawn += vBranches[i]->m_fArea;
      vBranches[i]->AddToGeometry(nLevel, cGeometry, sContext.m_cBudget);
    }
  }
}

SylLeafLods CTreeEngine::ComputeLeafLods(std::vector<SylLeafLodRecord> vLeaves,
                                         SComputeContext& sContext) const {
  SylLeafLods vLeafLods(m_sLodInfo.m_nNumLeafLodLevels);
  // Level 0 takes the grown leaves below, so there has to be one.
  if (vLeafLods.empty()) return vLeafLods;
  vLeafLods[0] = std::move(vLeaves);

  float fRadius = -1.0f;
  for (const SSylLeafTexture& sTexture : m_sLeafInfo.m_vLeafTextures) {
    const float fSize = std::max(sTexture.m_vDimensions.x, sTexture.m_vDimensions.y);
    fRadius = std::max(fRadius, fSize * m_sLeafInfo.m_fLeafLodRadiusScale);
  }
  // Still -1 means that there were no textures to measure, and 10 stands in.
  if (fRadius == -1.0f) fRadius = 10.0f;
  for (size_t i = 1; i < vLeafLods.size(); ++i) {
    // Each level is thinned from the one before it. With a step of 0.25, level 2 gets the scale
    // 1.5.
    const auto fScale = static_cast<float>(static_cast<double>(i) * m_sLodInfo.m_fLeafSizeStep + 1.0);
    const CLeafLodReducer cReducer(m_sLeafInfo, fRadius * 10.0f, m_sLodInfo.m_fLeafLodClusterFactor, fScale);
    vLeafLods[i] = cReducer.Reduce(vLeafLods[i - 1], sContext);
  }
  return vLeafLods;
}

}  // namespace Sylvrane
