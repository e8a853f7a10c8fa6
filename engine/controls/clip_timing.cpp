#include "engine/controls/clip_timing.h"

#include <algorithm>
#include <cmath>

namespace QV {
namespace {

// Of one pass, in the source's time.
double GetPassLength(const CClipKey& clip, Time sourceLength) {
  return static_cast<double>(sourceLength) + clip.Padding;
}

// By their Time.
size_t CountBegun(Time time, std::span<const CClipKey> clips) {
  const auto hasBegun = [time](const CClipKey& clip) { return !IsBefore(time, clip.Time); };
  return static_cast<size_t>(std::ranges::partition_point(clips, hasBegun) - clips.begin());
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

ClipPlace FindClipAt(Time time, std::span<const CClipKey> clips) {
  if (clips.empty()) return {};
  const size_t last = clips.size() - 1;
  if (!IsBefore(time, clips[last].Time)) return {true, last, last};
  if (IsBefore(time, GetClipStart(clips[0]))) return {};

  // A clip begins near its Time.
  size_t next = CountBegun(time, clips);
  while (next > 0 && IsBefore(time, GetClipStart(clips[next - 1]))) --next;
  while (next <= last && !IsBefore(time, GetClipStart(clips[next]))) ++next;
  const size_t present = next - 1;
  const auto begins = [&](size_t index) { return IsSameTime(GetClipStart(clips[index]), time); };
  if (begins(present)) {  // of several that begin together, the last one plays
    const bool follows = present > 0 && !begins(present - 1);
    return {true, present - follows, present};
  }
  if (next > last) return {true, last, last};  // it starts before its Time
  return {true, present, next, SubtractTimes(GetClipStart(clips[next]), time)};
}

ClipPlace FindClipByTime(Time time, std::span<const CClipKey> clips) {
  const size_t next = CountBegun(time, clips);
  return next == 0 ? ClipPlace() : ClipPlace{true, next - 1, next - 1};
}

std::optional<float> GetTransitionWeight(const CClipKey& clip, const CClipKey& next, Time untilNext) {
  if (static_cast<float>(untilNext) > next.TransitionRange) return std::nullopt;
  const auto between = static_cast<float>(SubtractTimes(GetClipStart(next), GetClipStart(clip)));
  return 1 -
         EaseByTransitionKey(static_cast<float>(untilNext) / std::min(between, next.TransitionRange), next);
}

}  // namespace QV
