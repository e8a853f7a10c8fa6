#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/trees/runtime/model/errors.h"

namespace Sylvrane {

// What computing one tree may cost, in bytes of memory; 8 nanoseconds count as a byte. Each step pays before
// it takes the memory, and the one that can't ends the computation.
class CWorkBudget {
 public:
  // Of making a vertex, a leaf or a branch, or only trying to.
  static constexpr uint64_t ITEM_COST = 256;
  // A tree that needs more is blown up beyond all use.
  static constexpr uint64_t MOST = ITEM_COST << 20;

  explicit CWorkBudget(uint64_t nLimit = MOST) : m_nLimit(std::min(nLimit, MOST)) {}

  void Spend(uint64_t nCount, uint64_t nCostEach = ITEM_COST) {
    const uint64_t nTotal = m_nSpent + std::min(nCount, MOST + 1) * nCostEach;
    if (nTotal > m_nLimit) {
      m_bTooSmall = nTotal <= MOST;
      throw SylRuntimeError("tree is too large");
    }
    m_nSpent = nTotal;
  }

  uint64_t Spent() const { return m_nSpent; }
  // It has ended a computation that a greater budget might have let finish.
  bool WasTooSmall() const { return m_bTooSmall; }

 private:
  uint64_t m_nLimit;
  uint64_t m_nSpent = 0;
  bool m_bTooSmall = false;
};

}  // namespace Sylvrane
