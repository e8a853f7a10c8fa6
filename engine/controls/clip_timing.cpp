#include "engine/controls/clip_timing.h"

#include <algorithm>
#include <cmath>

namespace QV {
namespace {

// Of one pass, in the source's time.
double GetPassLength(const CClipKey& clip, Time sourceLength) {
  return static_cast<double>(sourceLength) + clip.Padding;
}

}  // namespace

Time ToSourceTime(Time time, const CClipKey& clip) {
  return ToTime(clip.Frequency * static_cast<float>(time));
}

Time FromSourceTime(Time time, const CClipKey& clip) {
  return ToTime(static_cast<float>(time) / clip.Frequency);
}

Time GetClipStart(const CClipKey& clip) {
  return AddTimes(clip.Time, FromSourceTime(clip.BeginTime, clip));
}

Time GetClipDuration(const CClipKey& clip, Time sourceLength) {
  if (clip.LoopCount == 0) return TIME_ENDLESS;
  const auto pass = static_cast<float>(GetPassLength(clip, sourceLength));
  const float passes = pass * static_cast<float>(clip.LoopCount);
  return ToTime((passes - static_cast<float>(clip.EndTime)) / clip.Frequency);
}

Time GetClipEnd(const CClipKey& clip, Time sourceLength) {
  return AddTimes(clip.Time, GetClipDuration(clip, sourceLength));
}

Time GetClipLocalTime(Time time, const CClipKey& clip, Time sourceLength) {
  const double length = GetPassLength(clip, sourceLength);
  if (length == 0) return TIME_ZERO;
  const double begin = clip.BeginTime, end = clip.EndTime;
  double played = ToSourceTime(SubtractTimes(time, clip.Time), clip);
  if (!clip.Reverse) played = std::max(played, begin);

  const auto pass = static_cast<float>(length);
  const auto share = [pass](double part) { return static_cast<float>(part) / pass; };
  const float passes = share(played);
  const float within = passes - std::floor(passes);
  const bool isAtBoundary = played > length / 2 && IsNearZero(within) && std::remainder(played, length) < 1;
  const bool hasEnded = clip.LoopCount && played >= clip.LoopCount * length - end;

  float fraction;
  if (clip.Reverse && played <= begin) fraction = share(length - begin);
  else if (hasEnded) fraction = share(clip.Reverse ? end : length - end);
  else if (clip.Reverse) fraction = 1 - within;
  else fraction = isAtBoundary ? 1 : within;  // a pass ends where the next begins
  return ToTime(pass * EaseValue(fraction, clip.TimeWarpType, clip.TimeWarpStrength));
}

ClipPlace FindClipAt(Time time, std::span<const CClipKey> clips, size_t start) {
  if (clips.empty()) return {};
  const size_t last = clips.size() - 1;
  if (!IsBefore(time, clips[last].Time)) return {KeyMatch::AfterLast, last, last};
  if (IsBefore(time, GetClipStart(clips[0]))) return {KeyMatch::BeforeFirst};

  const auto found = [&](size_t previous, size_t next, KeyMatch match) {
    const Time begin = GetClipStart(clips[next]);
    if (!IsSameTime(begin, time)) return ClipPlace{match, previous, next, SubtractTimes(begin, time)};
    // Of several that begin together, the last one plays.
    while (next < last && IsSameTime(GetClipStart(clips[next + 1]), time)) previous = ++next;
    return ClipPlace{match, previous, next, TIME_ZERO};
  };
  size_t index = start <= last ? start : 0;
  const Time first = GetClipStart(clips[index]);
  if (IsSameTime(first, time)) return found(index, index, KeyMatch::OnKey);
  if (IsBefore(time, first)) {
    while (IsBefore(time, GetClipStart(clips[index - 1]))) --index;
    return found(index - 1, index, KeyMatch::Backward);
  }
  while (index < last && IsBefore(GetClipStart(clips[index + 1]), time)) ++index;
  if (index < last) return found(index, index + 1, KeyMatch::Forward);
  return {KeyMatch::AfterLast, last, last};  // it starts before its Time
}

ClipPlace FindClipByTime(Time time, std::span<const CClipKey> clips, size_t start) {
  if (clips.empty()) return {};
  size_t index = 0;
  const KeyMatch match = FindTimeIndex(time, clips, start, index);
  return {match, index, index};
}

std::optional<float> GetTransitionWeight(const CClipKey& clip, const CClipKey& next, Time untilNext) {
  if (untilNext == 0) return 1.0f;
  if (static_cast<float>(untilNext) > next.TransitionRange) return std::nullopt;
  const auto between = static_cast<float>(SubtractTimes(GetClipStart(next), GetClipStart(clip)));
  return 1 -
         EaseByTransitionKey(static_cast<float>(untilNext) / std::min(between, next.TransitionRange), next);
}

}  // namespace QV
