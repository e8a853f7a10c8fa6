/*
 * Places the children of a branch whose cross-sections are finished, and grows them. Each try gets
 * a place, which density, knots or pruning may refuse; StartChild turns an accepted place into a
 * start, and GrowChild hands that to the leaf placement or to a new CBranchBuilder. That builder
 * comes back here for its own children, so the recursion goes down level by level and ends at the
 * latest with the list of branch infos. Root supports come after the other children and bear none
 * themselves.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/trees/runtime/geometry/branch_builder.h"
#include "engine/trees/runtime/model/root_support.h"

namespace Sylvrane {

void CBranchBuilder::GrowChildren() {
  const size_t nNextLevel = size_t(m_sStart.m_nLevel) + 1;
  if (nNextLevel >= m_sSettings.m_pBranchInfos->size() || m_sStart.m_bRootSupport) return;
  if (BearsLeaves()) {
    if (!m_sSettings.m_bPlaceLeaves) return;
    m_sGrowth.m_cLeaves.StartBranch();
  }
  GrowOwnChildren();
  if (m_sStart.m_nLevel + 1 == m_sSettings.m_pRootSupport->m_nRootLevel) GrowRootSupport();
}

bool CBranchBuilder::BearsLeaves() const {
  // The last entry of the list stands for the leaves: with 4 entries, the branches of level 2 bear
  // them.
  return size_t(m_sStart.m_nLevel) + 2 == m_sSettings.m_pBranchInfos->size();
}

int32_t CBranchBuilder::CountChildren(float fFrequency) const {
  // A length of 30 in a tree of size 60 with a frequency of 20 gives 10 tries, of which some may
  // bear nothing.
  return TruncateToInt(m_fLength * fFrequency / m_sGrowth.m_fTreeSize);
}

// The cross-sections are searched for its place.
void CBranchBuilder::SpendOnChild() {
  constexpr uint64_t SEARCH_COST = 2;
  m_sContext.m_cBudget.Spend(1, CWorkBudget::ITEM_COST + SEARCH_COST * m_cBranch.m_vVertices.size());
}

// Each branch starts from a seed of its own, so that it doesn't change with its siblings.
void CBranchBuilder::GrowOwnChildren() {
  SylRandomSource& cRandom = m_sContext.m_cRandom;
  const bool bBranches = !BearsLeaves();
  const int32_t nChildren = CountChildren(m_sInfo.m_fChildFrequency);
  for (int32_t i = 0; i < nChildren; ++i) {
    SpendOnChild();
    if (bBranches) {
      // The seed moves on even if the child is refused later, so the others keep theirs. From 1 it
      // goes to 4, 7 and 10. The sum is unsigned because it may wrap around, which is undefined
      // for signed numbers.
      m_nChildSeed = static_cast<int32_t>(static_cast<uint32_t>(m_nChildSeed) + 3);
      cRandom.SetSeed(m_nChildSeed);
    }
    const std::optional<float> oPlace = ChoosePlace(i == 0);
    if (!oPlace || !PassesPruning(*oPlace)) continue;
    if (bBranches) {
      // ChoosePlace draws a varying count of numbers, so the child starts over from its seed. The
      // first number is skipped, as the place was drawn with it.
      cRandom.SetSeed(m_nChildSeed);
      cRandom.Next();
    }
    GrowChild(StartChild(*oPlace, {m_sInfo.m_fChildStart, m_sInfo.m_fChildEnd}));
  }
}

void CBranchBuilder::GrowRootSupport() {
  const CRootSupport& sRoots = *m_sSettings.m_pRootSupport;
  const int32_t nChildren = CountChildren(sRoots.m_fRootFrequency);
  // Roots are seeded once, not one by one: each goes on in the sequence where the one before it
  // stopped.
  if (nChildren > 0) m_sContext.m_cRandom.SetSeed(m_sStart.m_nSeed);
  for (int32_t i = 0; i < nChildren; ++i) {
    SpendOnChild();
    const float fPlace = m_sContext.m_cRandom.Range(sRoots.m_fRootRangeStart, sRoots.m_fRootRangeEnd);
    if (!PassesPruning(fPlace)) continue;
    SBranchStart sStart = StartChild(fPlace, {sRoots.m_fRootRangeStart, sRoots.m_fRootRangeEnd});
    sStart.m_bRootSupport = true;
    GrowChild(sStart);
  }
}

std::optional<float> CBranchBuilder::ChoosePlace(bool bFirst) {
  SylRandomSource& cRandom = m_sContext.m_cRandom;
  const float fStart = m_sInfo.m_fChildStart;
  const float fEnd = m_sInfo.m_fChildEnd;
  const float fSpan = fEnd - fStart;
  // The first branch takes the place near the tip, so that no bare end sticks out.
  const bool bNearTip = bFirst && !BearsLeaves() && m_sStart.m_nLevel >= m_sSettings.m_nClusterLevel;
  const float fPlace =
      bNearTip ? cRandom.Range(fStart + 0.85f * fSpan, fStart + 0.95f * fSpan) : cRandom.Range(fStart, fEnd);

  const float fDensity =
      m_sInfo.m_cChildDensity.Evaluate(fSpan != 0.0f ? Clamp01((fPlace - fStart) / fSpan) : 0.0f);
  // A density of 1 takes no number from the table and leaves its counter alone. At 0.3, a table
  // value of 0.5 refuses the child.
  if (fDensity != 1.0f && fDensity < m_sContext.m_cTable.Next(m_sContext.m_nAcceptanceCounter)) return {};

  const bool bKnot =
      !BearsLeaves() && m_sInfo.m_bKnotChildren && cRandom.Range(0.0f, 1.0f) <= m_sInfo.m_fKnotProbability;
  return bKnot ? SnapToKnot(fPlace) : fPlace;
}

// Moves a child to the nearest cross-section, if there is room for it and the branch has a bend there.
std::optional<float> CBranchBuilder::SnapToKnot(float fPlace) {
  auto& vVertices = m_cBranch.m_vVertices;
  const auto pKnot = std::ranges::min_element(
      vVertices, {}, [&](const SBranchVertex& s) { return std::abs(s.m_fDistance - fPlace * m_fLength); });
  if (pKnot + 1 == vVertices.end() || pKnot->m_nKnotChildren >= m_sInfo.m_nKnotMaxChildren) return {};
  // The room is used up even if the tests below refuse the child.
  ++pKnot->m_nKnotChildren;
  const float fBend =
      pKnot == vVertices.begin() ? 180.0f : AngleBetween(pKnot[-1].Direction(), pKnot->Direction());
  const float fKnot = pKnot->m_fDistance / m_fLength;
  const bool bFits =
      fBend >= m_sInfo.m_fKnotMinBend && fKnot >= m_sInfo.m_fChildStart && fKnot <= m_sInfo.m_fChildEnd;
  return bFits ? std::optional(fKnot) : std::nullopt;
}

bool CBranchBuilder::PassesPruning(float fPlace) const {
  const int32_t nDepth = m_sInfo.m_nPruneDepth;
  // Depth 0 judges the child's place, 1 the percent of this branch, 2 that of its parent. A
  // threshold of 0.3 keeps values from 0.3 up, -0.3 those up to 0.3.
  const float fPercent = nDepth > 0 ? m_cBranch.Ancestor(nDepth - 1).m_fPercent : fPlace;
  const float fThreshold = m_sInfo.m_fPruneThreshold;
  return fThreshold >= 0.0f ? fPercent >= fThreshold : fPercent <= -fThreshold;
}

SBranchStart CBranchBuilder::StartChild(float fPlace, const SRange& sRange) const {
  const auto& vVertices = m_cBranch.m_vVertices;
  const float fDistance = fPlace * m_fLength;
  // Build has made sure of at least two cross-sections. As the comparison is strict, a place right
  // on a cross-section belongs to the segment that starts there, and the child takes that one's
  // frame.
  const auto pBeyond = std::find_if(vVertices.begin() + 1, vVertices.end(),
                                    [&](const SBranchVertex& s) { return s.m_fDistance > fDistance; });
  // At or beyond the very tip, the first segment is drawn out instead.
  const SBranchVertex* pFrom = pBeyond != vVertices.end() ? &pBeyond[-1] : vVertices.data();
  const SBranchVertex &a = pFrom[0], &b = pFrom[1];
  const float fGap = b.m_fDistance - a.m_fDistance;
  // With cross-sections at 0, 5 and 10, a place of 1 falls back to the first segment and gets a
  // share of 10 / 5 = 2.
  const float fShare = fGap != 0.0f ? (fDistance - a.m_fDistance) / fGap : 0.0f;
  const auto Mix = [fShare](float fFrom, float fTo) { return fFrom + (fTo - fFrom) * fShare; };

  const float fSpan = sRange.m_fEnd - sRange.m_fStart;
  return {
      .m_nSeed = m_nChildSeed,
      .m_nLevel = m_sStart.m_nLevel + 1,
      .m_cPosition = a.m_cPosition + (b.m_cPosition - a.m_cPosition) * fShare,
      .m_fPercent = fSpan != 0.0f ? (fPlace - sRange.m_fStart) / fSpan : 1.0f,
      .m_cFrame = a.m_cFrame,
      .m_cDirection = a.Direction(),
      .m_afWindWeights = {Mix(a.m_afWindWeights[0], b.m_afWindWeights[0]),
                          Mix(a.m_afWindWeights[1], b.m_afWindWeights[1])},
      .m_anWindMatrices = m_anWindMatrices,
      .m_fParentRadius = Mix(a.m_fRadius, b.m_fRadius),
  };
}

void CBranchBuilder::GrowChild(SBranchStart sStart) {
  if (BearsLeaves()) return m_sGrowth.m_cLeaves.PlaceLeafChild(m_cBranch, sStart);
  if (sStart.m_nLevel == m_sSettings.m_nClusterLevel) {
    // One of several trunks.
    sStart.m_cFrame = SylFrame();
    sStart.m_cDirection = {0.0f, 0.0f, 1.0f};
    sStart.m_bRootSupport = false;
  }
  auto pChild = std::make_unique<CBranch>(&m_cBranch);
  // Only branches join the skeleton. A frond has already given its points to the frond engine, so
  // its CBranch can go.
  if (CBranchBuilder(sStart, m_sGrowth, *pChild).Build() != SylBranchKind::Branch) return;
  m_cBranch.m_vChildren.push_back(std::move(pChild));
}

}  // namespace Sylvrane
