#pragma once

#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/controls/clip_timeline.h"
#include "engine/controls/layer.h"
#include "engine/controls/old_clips.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

// The clips and the flags of a clip control, for the inspector.
void DescribeClips(CMemberVisitor& visitor, std::vector<CClipKey>& clips, std::vector<uint8_t>& flags);

// Whether a clip takes over at its Time, or is blended into up to where it begins to play.
enum class ClipSearch { ByTime, ByStart };

// A control that plays others of its family, its sources, as clips on a timeline. The sources are the
// channels of the list; a clip names one by its index. The clip controls of a family stand on the family's
// base, as list controls do (see CLayer), and say in TransferFields where they store
//
//   record.Links(ChannelList);
//   TransferFlags(record);
//   record.Keys(Clips);
template <typename T, ClipSearch Takeover = ClipSearch::ByTime>
class CClip : public CLayer<T> {
 public:
  std::vector<CClipKey> Clips;         // in the order of their times
  std::vector<uint8_t> ControlStatic;  // a flag for each source
  int32_t LastClip = 0;                // which was found last

  // Sources come with their flag.
  Result AddChannel(T*) final { return QV_E_INVALIDARG; }
  virtual Result AddSource(T* control, bool isStatic) {
    if (const Result result = CLayer<T>::AddChannel(control); result.Failed()) return result;
    ControlStatic.back() = isStatic;
    return QV_S_OK;
  }

  Result RemoveAllChannels() override {
    const Result result = CLayer<T>::RemoveAllChannels();
    this->Modified = true;
    return result;
  }

  // The source of a clip, null when the clip names none.
  T* GetSource(const CClipKey& clip) const { return this->GetChannel(static_cast<uint32_t>(clip.ClipID)); }
  Time GetSourceLength(const CClipKey& clip) const {
    const T* source = GetSource(clip);
    return source ? source->GetScaledEndTime() : TIME_ZERO;
  }

  // What a clip's source shows at a time of the timeline.
  Time GetLocalTime(Time time, const CClipKey& clip) const {
    return GetClipLocalTime(time, clip, GetSourceLength(clip));
  }

  ClipTimeline Timeline() const {
    return {Clips, [this](const CClipKey& clip) { return GetSource(clip); }};
  }

  // The end of the last clip.
  Time GetEndTime() const override {
    return Clips.empty() ? TIME_ZERO : GetClipEnd(Clips.back(), GetSourceLength(Clips.back()));
  }

  void ForEachPart(Parts& parts) override {
    CLayer<T>::ForEachPart(parts);
    parts.Values(ControlStatic);  // a copy without sources has no flags
    if (parts.Measures()) parts.Count(GetStepsOfClips(parts));
  }

  void DescribeMembers(CMemberVisitor& visitor) override {
    DescribeClips(visitor, Clips, ControlStatic);
    T::DescribeMembers(visitor);
  }

  Result ResolveReferences(const CLoadContext& context) override {
    MergeDuplicateSources();
    return CLayer<T>::ResolveReferences(context);
  }

 protected:
  // The flags as they are stored, behind the sources.
  void TransferFlags(Record& record) {
    if (!record.Reading()) ControlStatic.resize(this->ChannelList.size());
    record.Array(ControlStatic);
    ControlStatic.resize(this->ChannelList.size());
    for (uint8_t& flag : ControlStatic) flag = flag != 0;
  }

  // The layout that most clip controls have; the flags came with version 1.01.
  void TransferClips(Record& record) {
    record.Links(this->ChannelList);
    record.Keys(Clips);
    if (record.Since(1, 1)) TransferFlags(record);
  }

  void ForEachChannelValue(const ChannelValues& values) override { values.Keep(ControlStatic); }

  // --- What plays. These times are the control's own: each class says how it scales or repeats them. ---

  ClipPlace FindClip(Time time) const {
    return Takeover == ClipSearch::ByStart ? FindClipAt(time, Clips) : FindClipByTime(time, Clips);
  }
  const CClipKey* FindBegunClip(Time time) const {  // null ahead of the first one
    const ClipPlace place = FindClip(time);
    return place.HasBegun ? &Clips[place.Previous] : nullptr;
  }

  // The same, and LastClip follows.
  const CClipKey* FollowClip(Time time, ClipPlace& place) {
    place = FindClip(time);
    LastClip = static_cast<int32_t>(place.Playing());
    return place.HasBegun ? &Clips[place.Playing()] : nullptr;
  }
  const CClipKey* FollowClip(Time time) {
    ClipPlace place;
    return FollowClip(time, place);
  }

  // From LastClip back to a clip whose source has something to show. Answers whether LastClip had to change.
  bool StepBackToDefinedClip(Time time) {
    std::unordered_map<const T*, Time> lengths;  // many clips may play a source with many channels
    for (int32_t index = LastClip; index >= 0; --index) {
      const CClipKey& clip = Clips[static_cast<size_t>(index)];
      const T* source = GetSource(clip);
      if (!source) continue;
      const Time length = lengths.contains(source) ? lengths[source] : source->GetScaledEndTime();
      if (source->IsDefinedAt(GetClipLocalTime(time, clip, length)))
        return std::exchange(LastClip, index) != index;
      lengths[source] = length;
    }
    return false;
  }

  // For controls that blend. Clips that have nothing to show are passed over.
  ClipChoice ChooseClips(Time time) {
    ClipPlace place;
    if (!FollowClip(time, place)) return {};
    const bool steppedBack = StepBackToDefinedClip(time);
    const CClipKey& clip = Clips[static_cast<size_t>(LastClip)];
    const CClipKey& next = Clips[place.Next];
    if (steppedBack || &next == &clip || !GetSource(next)) return {&clip};
    return {&clip, &next, GetTransitionWeight(clip, next, place.UntilNext)};
  }

  // Evaluates a clip's source. QV_S_FALSE for a clip without one.
  Result ApplyClip(const CClipKey& clip, Time time) const { return PlayClip(clip, time, &T::ApplyControls); }
  Result PlayClip(const CClipKey& clip, Time time, Result (T::*evaluate)(Time)) const {
    T* source = GetSource(clip);
    if (!source) return QV_S_FALSE;
    const Time end = source->GetScaledEndTime();
    const Time local = GetClipLocalTime(time, clip, end);
    // The clip repeats its source: what that one shows at its end is not the start of a pass of its own.
    const KeepValue repeat(source->Repeat);
    if (clip.Padding == 0 && IsSameTime(local, end)) source->Repeat = ERepeatType::RT_CLAMP;
    return (source->*evaluate)(local);
  }

  // --- CControl's queries, answered by the clips ---

  // The priority is that of the clip and its source together, and `between` where a clip is over.
  Result UpdateClipPriority(Time local, float between = 0) {
    this->Priority = 0;
    ClipPlace place;
    if (!this->Active || !FollowClip(local, place)) return QV_S_FALSE;
    this->Priority = between;
    const CClipKey& clip = Clips[place.Playing()];
    T* source = GetSource(clip);
    if (!source || !IsClipActive(place.Playing(), local)) return QV_S_OK;
    const Time pass = clip.GetLoopStart(local, clip.GetLoopLength(source->GetScaledEndTime()));
    static_cast<void>(source->UpdatePriority(ToSourceTime(SubtractTimes(local, pass), clip)));
    this->Priority = source->Priority + clip.Priority;
    return QV_S_OK;
  }
  bool IsClipPersistentAt(Time local) const {
    const CClipKey* clip = FindBegunClip(local);
    const T* source = clip && clip->Persist ? GetSource(*clip) : nullptr;
    return source && source->IsPersistentAt(GetLocalTime(local, *clip));
  }
  float GetClipPriorityAt(Time local) const {
    const CClipKey* clip = FindBegunClip(local);
    const T* source = clip ? GetSource(*clip) : nullptr;
    return source ? clip->Priority + source->GetPriorityAt(GetLocalTime(local, *clip)) : this->Priority;
  }

  // These two take and give the caller's times.
  int QueryLatestClipEvent(Time time, CControl::Activity& best) const {
    if (!this->Active || Clips.empty()) return 0;
    const Time local = this->ScaleTime(time);
    const size_t index = FindClip(local).Playing();
    return QueryInOwnTime(
        best, [this](Time t) { return this->ScaleTime(t); }, [this](Time t) { return this->UnscaleTime(t); },
        [&](CControl::Activity& own) { return Timeline().QueryLatestEvent(local, index, own); });
  }
  void CollectClipStarts(Time time, Time duration, std::vector<CControl::ActiveStart>& starts) const {
    if (!this->Active) return;
    const Time local = this->ScaleTime(time);
    std::vector<CControl::ActiveStart> own;
    const size_t index = FindClip(local).Previous;
    Timeline().CollectActiveStarts(local, this->ScaleTime(duration), index, own);
    for (const CControl::ActiveStart& start : own)
      starts.push_back({this->UnscaleTime(start.Start), start.Priority, start.Range});
  }

  // With a source go its clips.
  void EraseChannel(size_t index) override {
    CLayer<T>::EraseChannel(index);
    const auto source = static_cast<int32_t>(index);
    std::erase_if(Clips, [=](const CClipKey& clip) { return clip.ClipID == source; });
    for (CClipKey& clip : Clips) clip.ClipID -= clip.ClipID > source;
  }

 private:
  // A frame asks the sources for their ends, and comes to one twice only to blend two of its clips.
  // Collecting the starts may go through every clip.
  Steps GetStepsOfClips(Parts& parts) const {
    Steps steps;
    const T* previous = nullptr;
    for (const CClipKey& clip : Clips) {
      const T* source = GetSource(clip);
      const Steps played = parts.StepsOf(source);
      if (Takeover == ClipSearch::ByStart && source == std::exchange(previous, source))
        steps.Frame = std::max(steps.Frame, played.Frame);
      steps.Starts += played.End + played.Starts;
    }
    steps.Frame += parts.StepsOf(this->ChannelList).End;
    return steps;
  }

  // Whether a clip counts at a time: it plays, it persists, or it ends where the next one begins. One that
  // blends still counts at its very end.
  bool IsClipActive(size_t index, Time time) const {
    const CClipKey& clip = Clips[index];
    const Time end = GetClipEnd(clip, GetSourceLength(clip));
    if (clip.Persist || IsBefore(time, end) || (Takeover == ClipSearch::ByStart && IsSameTime(time, end)))
      return true;
    if (index + 1 >= Clips.size()) return false;
    const Time next = GetClipStart(Clips[index + 1]);
    return IsSameEvent(time, next) && IsSameEvent(end, next);
  }

  // Old files list a source once for each of its clips.
  void MergeDuplicateSources() {
    ControlStatic.resize(this->ChannelList.size());
    std::unordered_map<const T*, int32_t> places;
    std::vector<int32_t> renumbered;
    std::vector<CPointer<T>> sources;
    std::vector<uint8_t> flags;
    for (size_t index = 0; index < this->ChannelList.size(); ++index) {
      const CPointer<T>& source = this->ChannelList[index];
      const auto place = static_cast<int32_t>(sources.size());
      const auto [known, isNew] = places.try_emplace(source.Get(), place);
      const bool merges = source && !isNew;
      renumbered.push_back(merges ? known->second : place);
      if (merges) continue;
      sources.push_back(source);
      flags.push_back(ControlStatic[index]);
    }
    if (sources.size() == this->ChannelList.size()) return;
    this->ChannelList = std::move(sources);
    ControlStatic = std::move(flags);
    for (CClipKey& clip : Clips) {
      if (static_cast<uint32_t>(clip.ClipID) < renumbered.size())
        clip.ClipID = renumbered[static_cast<size_t>(clip.ClipID)];
    }
  }
};

}  // namespace QV
