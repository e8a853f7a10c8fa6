/*
 * Looks for leaves in a cube around a new centre: one is in the way only if it is nearer than the
 * distance along all three axes. Centres are hashed by cell into buckets, each chained from the
 * newest leaf to the oldest, so IsFree visits just the cells that the cube touches.
 */
#include "engine/trees/runtime/geometry/leaf_spacing.h"

#include <utility>

namespace Sylvrane {

// Cells may share a bucket: that costs a moment, but no answer hangs on it.
size_t CLeafSpacing::Bucket(int64_t x, int64_t y, int64_t z) const {
  const uint64_t n = uint64_t(x) * 73856093u ^ uint64_t(y) * 19349663u ^ uint64_t(z) * 83492791u;
  return n & (m_vNewest.size() - 1);
}

void CLeafSpacing::Link(int32_t nLeaf) {
  auto& [cCenter, nOlder] = m_vLeaves[nLeaf];
  const size_t nBucket = Bucket(Cell(cCenter.x), Cell(cCenter.y), Cell(cCenter.z));
  nOlder = std::exchange(m_vNewest[nBucket], nLeaf);
}

void CLeafSpacing::Add(const SylVec3& cCenter) {
  const auto nLeaf = static_cast<int32_t>(m_vLeaves.size());
  m_vLeaves.push_back({cCenter, -1});
  if (m_vLeaves.size() <= m_vNewest.size()) return Link(nLeaf);
  // Doubling keeps the power of 2 that the mask in Bucket needs. Relinking in rising order keeps
  // each chain newest first.
  m_vNewest.assign(2 * m_vNewest.size(), -1);
  for (int32_t i = 0; i <= nLeaf; ++i) Link(i);
}

bool CLeafSpacing::IsFree(const SylVec3& cCenter, size_t nFirst, CWorkBudget& cBudget) const {
  // A cell is two distances wide, so the cube spans about two per axis: distance 1 and centre 0.5
  // give cells -1 and 0.
  const auto Around = [&](double f) { return std::pair(Cell(f - m_fDistance), Cell(f + m_fDistance)); };
  const auto [nX, nLastX] = Around(cCenter.x);
  const auto [nY, nLastY] = Around(cCenter.y);
  const auto [nZ, nLastZ] = Around(cCenter.z);
  for (int64_t x = nX; x <= nLastX; ++x) {
    for (int64_t y = nY; y <= nLastY; ++y) {
      for (int64_t z = nZ; z <= nLastZ; ++z) {
        if (HasNear(Bucket(x, y, z), cCenter, nFirst, cBudget)) return false;
      }
    }
  }
  return true;
}

bool CLeafSpacing::HasNear(size_t nBucket, const SylVec3& cCenter, size_t nFirst,
                           CWorkBudget& cBudget) const {
  constexpr uint64_t TEST_COST = 2;
  const auto Near = [d = double{m_fDistance}](double a, double b) { return std::abs(a - b) < d; };
  bool bFound = false;
  size_t nTests = 0;
  // Indices fall along the chain, so the first one below nFirst, or the closing -1, ends the
  // search.
  for (int64_t i = m_vNewest[nBucket]; i >= static_cast<int64_t>(nFirst) && !bFound; ++nTests) {
    const auto& [c, nOlder] = m_vLeaves[i];
    bFound = Near(c.x, cCenter.x) && Near(c.y, cCenter.y) && Near(c.z, cCenter.z);
    i = nOlder;
  }
  cBudget.Spend(nTests, TEST_COST);
  return bFound;
}

}  // namespace Sylvrane
