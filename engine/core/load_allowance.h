#pragma once

#include <algorithm>
#include <cstdint>

namespace QV {

// What one load may spend on things that a few bytes can ask for: pixels, sound, a grown tree. Costs are
// bytes of memory, and time is counted alike. What the allowance doesn't cover isn't refused: the object
// keeps its stored form and does the work when it is first used.
class LoadAllowance {
 public:
  explicit LoadAllowance(uint64_t fileSize) : left((uint64_t{64} << 20) + 16 * fileSize) {}

  // So that a small file takes well under a second.
  static constexpr uint64_t CostOfTime(uint64_t nanoseconds) { return nanoseconds / 8; }

  uint64_t Left() const { return left; }

  // All of the cost or, where there isn't as much, nothing.
  [[nodiscard]] bool Spend(uint64_t cost) {
    if (cost > left) return false;
    left -= cost;
    return true;
  }

  // For work whose cost is only known afterwards.
  void Charge(uint64_t cost) { left -= std::min(cost, left); }

 private:
  uint64_t left;
};

}  // namespace QV
