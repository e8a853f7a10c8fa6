#pragma once

#include <cstdint>

namespace QV {

// A sequence of pseudo-random numbers that repeats for the same seed. Whoever draws from it owns it.
class CRandom {
 public:
  explicit CRandom(uint32_t seed = 1) : state(seed) {}

  static constexpr int32_t LARGEST = 32767;

  // From 0 to LARGEST.
  int32_t Next() {
    state = state * 214013 + 2531011;
    return static_cast<int32_t>(state >> 16) & LARGEST;
  }

 private:
  uint32_t state;
};

// From 0 to 1, both included.
inline float RandomUnit(CRandom& random) {
  return static_cast<float>(random.Next() / static_cast<double>(CRandom::LARGEST));
}

}  // namespace QV
