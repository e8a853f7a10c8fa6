#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/trees/runtime/geometry/compute_context.h"
#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

// Remembers the places of leaves, to tell quickly whether a new one keeps its distance along at least one
// axis from each of them.
class CLeafSpacing {
 public:
  // The distance is above 0.
  explicit CLeafSpacing(float fDistance) : m_fDistance(fDistance), m_vNewest(64, -1) {}

  float Distance() const { return m_fDistance; }
  void Add(const SylVec3& cCenter);
  // Leaves before nFirst, counted as they were added, are in nobody's way.
  bool IsFree(const SylVec3& cCenter, size_t nFirst, CWorkBudget& cBudget) const;

 private:
  struct SLeaf {
    SylVec3 m_cCenter;
    int32_t m_nOlder;  // the one before it in the same bucket; -1: none
  };

  int64_t Cell(double f) const { return TruncateToInt(std::floor(f / (2.0 * m_fDistance))); }
  size_t Bucket(int64_t x, int64_t y, int64_t z) const;
  void Link(int32_t nLeaf);
  bool HasNear(size_t nBucket, const SylVec3& cCenter, size_t nFirst, CWorkBudget& cBudget) const;

  float m_fDistance;
  std::vector<SLeaf> m_vLeaves;
  std::vector<int32_t> m_vNewest;  // leaf of each bucket; their number is a power of 2
};

}  // namespace Sylvrane
