#pragma once

#include <cstdint>
#include <type_traits>

#include "engine/core/math/rounding.h"
#include "engine/core/revision.h"

namespace QV {

// Milliseconds on a timeline: whole ones, but for the older revision.
using Time = std::conditional_t<OLDER_REVISION, float, int32_t>;

inline constexpr Time TIME_ZERO = 0;
inline constexpr Time TIME_BEFORE_ZERO = -1;
inline constexpr Time TIME_ENDLESS = static_cast<Time>(0x3FFFFFFF);
inline constexpr Time TIME_ENDLESS_NEG =
    static_cast<Time>(-1073741826);  // ends an empty range that starts at TIME_ENDLESS

inline constexpr float FPS_60 = 60.0f;

// The nearest time, and the nearest end of the timeline for what lies beyond it.
inline Time ToTime(double milliseconds) {
  if constexpr (OLDER_REVISION) return static_cast<Time>(ClampToInt32(milliseconds));
  else return static_cast<Time>(RoundToInt(milliseconds));
}
inline Time AddTimes(Time a, Time b) {
  return ToTime(static_cast<double>(a) + static_cast<double>(b));
}
inline Time SubtractTimes(Time a, Time b) {
  return ToTime(static_cast<double>(a) - static_cast<double>(b));
}

// The older revision takes two times for the same while they are less than this apart.
inline constexpr float TIME_TOLERANCE = 0.008333334f;

constexpr bool IsBefore(Time a, Time b) {
  if constexpr (OLDER_REVISION) return static_cast<float>(b) - static_cast<float>(a) >= TIME_TOLERANCE;
  else return a < b;
}
constexpr bool IsSameTime(Time a, Time b) {
  return !IsBefore(a, b) && !IsBefore(b, a);
}

// How far a time lies on the way from one to a later one.
inline float GetFractionBetween(Time time, Time from, Time to) {
  using Distance = std::conditional_t<OLDER_REVISION, double, int64_t>;  // can exceed a time
  using Real = std::conditional_t<OLDER_REVISION, double, float>;
  const auto since = [from](Time t) {
    return static_cast<Real>(static_cast<Distance>(t) - static_cast<Distance>(from));
  };
  return time <= from ? 0 : static_cast<float>(since(time) / since(to));
}

// The nearest time at which a frame begins.
inline Time SnapTimeToFrame(Time time, float framesPerSecond) {
  const int32_t frame = RoundToInt(static_cast<float>(time) * framesPerSecond / 1000.0f);
  return ToTime(static_cast<float>(frame) * 1000.0f / framesPerSecond);
}

}  // namespace QV
