#include "engine/trees/runtime/geometry/branch.h"

#include <algorithm>
#include <functional>

#include "engine/trees/runtime/geometry/branch_builder.h"

namespace Sylvrane {
namespace {

constexpr uint64_t INDEX_COST = 16;

// Joins two rings of f and g sides, the upper one following the lower one in the geometry. The index that is
// repeated at the end leads over to the next pair.
void JoinRings(int32_t nLower, int32_t f, int32_t g, std::vector<int32_t>& vIndices) {
  const int32_t nUpper = nLower + f + 1;
  const int32_t nSteps = std::max(f, g);
  for (int32_t i = 0; i <= nSteps; ++i) {
    const float fShare = static_cast<float>(i) / static_cast<float>(nSteps);
    vIndices.push_back(nUpper + static_cast<int32_t>(static_cast<float>(g) * fShare + 0.5f));
    vIndices.push_back(nLower + static_cast<int32_t>(static_cast<float>(f) * fShare + 0.5f));
  }
  vIndices.insert(vIndices.end(), 2, nUpper + g);
}

}  // namespace

SylFrame SBranchStart::RolledFrame(float fDegrees) const {
  const auto& [x, y, z] = m_cFrame.m_acRows;
  const SylVec3 cAxis{Dot(m_cDirection, x), Dot(m_cDirection, y), Dot(m_cDirection, z)};
  return SylFrame::Rotation(cAxis, fDegrees) * m_cFrame;
}

void CBranch::Compute(const SBranchStart& sStart, float fTreeSize, SComputeContext& sContext,
                      CIndexedGeometry& cGeometry, std::vector<SylLeafLodRecord>& vLeaves) {
  if (sContext.m_sBranches.m_pBranchInfos->empty()) return;
  SBranchGrowth sGrowth{sContext, fTreeSize, cGeometry, CLeafPlacement(sContext, fTreeSize, vLeaves)};
  CBranchBuilder(sStart, sGrowth, *this).Build();
}

void CBranch::CollectBranches(std::vector<CBranch*>& vBranches) {
  vBranches.push_back(this);
  for (const auto& pChild : m_vChildren) pChild->CollectBranches(vBranches);
}

void CBranch::AddToGeometry(size_t nLevel, CIndexedGeometry& cGeometry, CWorkBudget& cBudget) const {
  cBudget.Spend(1, INDEX_COST);  // also where there is nothing to draw
  if (m_nNumSides < 2 || m_nFirstVertex < 0) return;
  std::vector<int32_t> vIndices;
  int32_t nRing = m_nFirstVertex;
  for (size_t i = 0; i + 1 < m_vVertices.size(); ++i) {
    const int32_t nSides = m_vVertices[i].m_nRingSides;
    JoinRings(nRing, nSides, m_vVertices[i + 1].m_nRingSides, vIndices);
    nRing += nSides + 1;
  }
  cBudget.Spend(vIndices.size(), INDEX_COST);
  cGeometry.AddStrip(nLevel, vIndices);
}

void CBranch::UpdateArea() {
  m_fArea = 0.0f;
  for (size_t i = 0; i + 1 < m_vVertices.size(); ++i) {
    const SBranchVertex& a = m_vVertices[i];
    const SBranchVertex& b = m_vVertices[i + 1];
    const SylVec3 cWay = b.m_cPosition - a.m_cPosition;
    m_fArea += FastSqrt(Dot(cWay, cWay)) * (a.m_fRadius + b.m_fRadius);
  }
}

const CBranch& CBranch::Ancestor(int32_t nLevelsUp) const {
  const CBranch* p = this;
  for (; nLevelsUp > 0 && p->m_pParent != nullptr; --nLevelsUp) p = p->m_pParent;
  return *p;
}

void SylSortPointers(std::span<CBranch*> sBranches) {
  std::ranges::stable_sort(sBranches, std::greater(), &CBranch::m_fLodKey);
}

}  // namespace Sylvrane
