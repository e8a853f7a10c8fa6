#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace QV {

// What no int32 can hold gives the nearest one, NaN gives 0.
inline double ClampToInt32(double value) {
  if (std::abs(value) <= INT32_MAX) [[likely]]
    return value;
  return std::isnan(value) ? 0 : std::clamp<double>(value, INT32_MIN, INT32_MAX);
}

// The nearest integer, halves away from zero.
inline int32_t RoundToInt(double value) {
  return static_cast<int32_t>(ClampToInt32(value + std::copysign(0.5, value)));
}

inline constexpr float ZERO_TOLERANCE = 1e-5f;

inline bool IsNearZero(float value) {
  return std::abs(value) < ZERO_TOLERANCE;
}

// Computed in double and rounded once.
inline float PowFloat(float base, float exponent) {
  return static_cast<float>(std::pow(static_cast<double>(base), static_cast<double>(exponent)));
}

// The quotient of two 16.16 fixed-point numbers, rounded towards zero; 0 for a divisor of 0.
constexpr int32_t FixedDiv(int32_t a, int32_t b) {
  if (b == 0) return 0;
  using Limits = std::numeric_limits<int32_t>;
  return static_cast<int32_t>(std::clamp<int64_t>(int64_t{a} * 65536 / b, Limits::min(), Limits::max()));
}

}  // namespace QV
