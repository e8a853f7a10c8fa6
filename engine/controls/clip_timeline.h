#pragma once

#include <cmath>
#include <functional>
#include <span>
#include <vector>

#include "engine/controls/clip_timing.h"
#include "engine/core/animation/control.h"

namespace QV {

// Events that lie closer than this are one.
inline constexpr Time SAME_EVENT = 8;
inline bool IsSameEvent(Time a, Time b) {
  return std::abs(static_cast<double>(a) - static_cast<double>(b)) < SAME_EVENT;
}

// The clips of a control with their sources, for list controls that ask what acts when.
struct ClipTimeline {
  std::span<const CClipKey> Clips;
  std::function<const CControl*(const CClipKey&)> Source;  // null for a clip without one

  // As CControl::QueryLatestEvent, for the clip that was found at the time.
  int QueryLatestEvent(Time time, size_t index, CControl::Activity& best) const;

  // As CControl::CollectActiveStarts, from the clip on that was found at the time.
  void CollectActiveStarts(Time time, Time duration, size_t index,
                           std::vector<CControl::ActiveStart>& starts) const;

 private:
  Time EndOf(const CClipKey& clip) const;
  void CollectStartsOf(size_t index, Time time, Time duration,
                       std::vector<CControl::ActiveStart>& starts) const;
};

// Asks something that has a time of its own. What it leaves as it was keeps its value to the millisecond.
template <typename ToOwn, typename FromOwn, typename Query>
int QueryInOwnTime(CControl::Activity& best, ToOwn toOwn, FromOwn fromOwn, Query query) {
  const CControl::Activity asked{toOwn(best.Start), toOwn(best.End), best.Priority};
  CControl::Activity answer = asked;
  const int code = query(answer);
  if (answer.Start != asked.Start) best.Start = fromOwn(answer.Start);
  if (answer.End != asked.End) best.End = fromOwn(answer.End);
  best.Priority = answer.Priority;
  return code;
}

}  // namespace QV
