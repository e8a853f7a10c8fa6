#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <type_traits>

#include "engine/core/math/rounding.h"
#include "engine/core/revision.h"

namespace QV {

// Milliseconds on a timeline.
using Time = std::conditional_t<OLDER_REVISION, float, int32_t>;

inline constexpr Time TIME_ZERO = 0;
inline constexpr Time TIME_BEFORE_ZERO = -1;
inline constexpr Time TIME_ENDLESS = static_cast<Time>(0x3FFFFFFF);
inline constexpr Time TIME_ENDLESS_NEG =
    static_cast<Time>(-1073741826);  // ends an empty range that starts at TIME_ENDLESS

inline constexpr float FPS_60 = 60.0f;

inline double ClampToIntRange(double value) {
  return std::isnan(value) ? 0 : std::clamp<double>(value, INT32_MIN, INT32_MAX);
}

// The nearest time, and the nearest end of the timeline for what lies beyond it.
inline Time ToTime(double milliseconds) {
  if constexpr (OLDER_REVISION) return static_cast<Time>(ClampToIntRange(milliseconds));
  else return static_cast<Time>(RoundToInt(milliseconds));
}
inline Time AddTimes(Time a, Time b) {
  return ToTime(static_cast<double>(a) + static_cast<double>(b));
}
inline Time SubtractTimes(Time a, Time b) {
  return ToTime(static_cast<double>(a) - static_cast<double>(b));
}

// The nearest time at which a frame begins.
inline Time SnapTimeToFrame(Time time, float framesPerSecond) {
  const int32_t frame = RoundToInt(static_cast<float>(time) * framesPerSecond / 1000.0f);
  return ToTime(static_cast<float>(frame) * 1000.0f / framesPerSecond);
}

}  // namespace QV
