#include "engine/controls/clip_timeline.h"

#include <algorithm>

namespace QV {
namespace {

void AddStart(std::vector<CControl::ActiveStart>& starts, const CControl::ActiveStart& start) {
  if (!starts.empty() && IsSameEvent(starts.back().Start, start.Start)) starts.back() = start;
  else starts.push_back(start);
}

}  // namespace

Time ClipTimeline::EndOf(const CClipKey& clip) const {
  const CControl* source = Source(clip);
  return GetClipEnd(clip, source ? source->GetScaledEndTime() : TIME_ZERO);
}

int ClipTimeline::QueryLatestEvent(Time time, size_t index, CControl::Activity& best) const {
  const CControl* source = index < Clips.size() ? Source(Clips[index]) : nullptr;
  if (!source) return 0;
  const CClipKey& clip = Clips[index];
  const Time start = GetClipStart(clip), end = EndOf(clip);
  const bool hasEnded = !IsBefore(time, end);

  if (IsBefore(time, start)) {  // ahead
    if (best.Priority != 0 || !IsBefore(start, best.End)) return 0;
    best.End = start;
    return 1;
  }
  if (IsBefore(end, time) && !clip.Persist) {  // over: what acts beside it has blended in by now
    if (best.Priority == 0 && !IsBefore(end, best.Start)) {
      best.Start = end;
      best.End = time;
      return 1;
    }
    if (best.Priority < clip.Priority) best.Start = std::max(best.Start, end);
    return 0;
  }
  if (best.Priority < clip.Priority) {
    best.Start = std::max(best.Start, hasEnded ? end : start);
    best.Priority = clip.Priority;
    return IsBefore(end, time) ? 2 : 3;
  }

  // The clip alone doesn't win: its source may add to its priority.
  const Time pass = clip.GetLoopStart(time, clip.GetLoopLength(source->GetScaledEndTime()));
  const auto toSource = [&](Time t) { return ToSourceTime(SubtractTimes(t, pass), clip); };
  const auto fromSource = [&](Time t) { return AddTimes(pass, FromSourceTime(t, clip)); };
  const int code = QueryInOwnTime(best, toSource, fromSource, [&](CControl::Activity& activity) {
    activity.Priority -= clip.Priority;
    const int answer = source->QueryLatestEvent(toSource(time), activity);
    activity.Priority += clip.Priority;
    return answer;
  });
  if (code == 0 && index >= 2 && Clips[index - 1].Priority < best.Priority)
    best.Start = std::max(best.Start, EndOf(Clips[index - 1]));
  return code;
}

void ClipTimeline::CollectActiveStarts(Time time, Time duration, size_t index,
                                       std::vector<CControl::ActiveStart>& starts) const {
  if (index >= Clips.size()) index = 0;
  // Found by its Time, it may start later.
  while (index > 0 && IsBefore(time, GetClipStart(Clips[index]))) --index;
  const Time limit = AddTimes(time, duration);
  for (; index < Clips.size() && !IsBefore(limit, GetClipStart(Clips[index])); ++index)
    CollectStartsOf(index, time, duration, starts);
}

void ClipTimeline::CollectStartsOf(size_t index, Time time, Time duration,
                                   std::vector<CControl::ActiveStart>& starts) const {
  const CClipKey& clip = Clips[index];
  const CControl* source = Source(clip);
  if (!source) return;
  const CClipKey* next = index + 1 < Clips.size() ? &Clips[index + 1] : nullptr;
  const Time start = GetClipStart(clip), end = EndOf(clip);
  const Time passLength = clip.GetLoopLength(source->GetScaledEndTime());
  const Time pass = clip.GetLoopStart(std::max(time, clip.Time), passLength);

  std::vector<CControl::ActiveStart> found;
  const Time sourceTime = ToSourceTime(SubtractTimes(time, pass), clip);
  if (clip.Persist || IsBefore(sourceTime, passLength)) {
    const Time usable = next ? std::min(duration, SubtractTimes(next->Time, time)) : duration;
    source->CollectActiveStarts(sourceTime, ToSourceTime(usable, clip), found);
  }
  // The end of a pass is no event where another one follows.
  if (!found.empty() && clip.LoopCount != 1 && IsSameTime(found.back().Start, source->GetScaledEndTime()) &&
      !IsSameTime(AddTimes(pass, FromSourceTime(found.back().Start, clip)), end))
    found.pop_back();
  for (CControl::ActiveStart& event : found) {
    event.Start = AddTimes(pass, FromSourceTime(event.Start, clip));
    event.Priority += clip.Priority;
    event.Range =
        std::min(static_cast<float>(FromSourceTime(ToTime(event.Range), clip)), clip.TransitionRange);
  }

  // A clip acts from its start on, whatever its source does, until it ends or the next one takes over.
  const Time begin = std::max(time, start);
  if (IsBefore(time, end) && (found.empty() || !IsSameEvent(found.front().Start, begin)))
    AddStart(starts, {begin, clip.Priority, clip.TransitionRange});
  for (const CControl::ActiveStart& event : found) AddStart(starts, event);
  if (clip.Persist || !IsBefore(time, end) || (next && !IsBefore(end, GetClipStart(*next)))) return;
  const CControl::ActiveStart over{end, 0, std::min(clip.TransitionRange, 200.0f)};
  if (!starts.empty() && !IsBefore(starts.back().Start, end)) starts.back() = over;
  else starts.push_back(over);
}

}  // namespace QV
