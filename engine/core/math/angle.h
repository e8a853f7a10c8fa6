#pragma once

#include <cmath>

namespace QV {

inline constexpr float PI = 3.1415927f;
inline constexpr float TWO_PI = PI * 2.0f;
inline constexpr float HALF_PI = PI * 0.5f;
inline constexpr float RAD_TO_DEG = 180.0f / PI;

// Cosine and sine of radians, computed in double and rounded once.
inline float CosF(float angle) {
  return static_cast<float>(std::cos(static_cast<double>(angle)));
}
inline float SinF(float angle) {
  return static_cast<float>(std::sin(static_cast<double>(angle)));
}

// The angle of a cosine that rounding may have pushed out of -1 to 1. NaN counts as -1.
inline float SafeAcos(float cosine) {
  if (!(cosine > -1.0f)) return PI;
  if (cosine >= 1.0f) return 0.0f;
  return static_cast<float>(std::acos(static_cast<double>(cosine)));
}

}  // namespace QV
