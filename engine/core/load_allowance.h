#pragma once

#include <algorithm>
#include <cstdint>

namespace QV {

// What one load may spend on things that a few bytes can ask for: pixels, sound, a grown tree. Costs are
// bytes of memory, and time is counted alike. What the allowance doesn't cover isn't refused: the object
// keeps its stored form and does the work when it is first used.
class LoadAllowance {
 public:
  explicit LoadAllowance(uint64_t fileSize) : left((uint64_t{64} << 20) + 16 * fileSize), unclaimed(left) {}

  // So that a small file takes well under a second.
  static constexpr uint64_t CostOfTime(uint64_t nanoseconds) { return nanoseconds / 8; }

  uint64_t Left() const { return left; }

  // All of the cost or, where there isn't as much, nothing.
  [[nodiscard]] bool Spend(uint64_t cost) { return Take(left, cost); }

  // For work whose cost is only known afterwards.
  void Charge(uint64_t cost) { left -= std::min(cost, left); }

  // Memory for a count that has no bytes behind it. Beyond the limit that is refused, so it is added up apart
  // from the work: the small counts of a sound file don't depend on what its pictures have left.
  [[nodiscard]] bool Claim(uint64_t bytes) { return Take(unclaimed, bytes); }

 private:
  static bool Take(uint64_t& from, uint64_t amount) {
    if (amount > from) return false;
    from -= amount;
    return true;
  }

  uint64_t left;
  uint64_t unclaimed;
};

}  // namespace QV
