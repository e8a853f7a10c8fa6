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

// A control that plays others of its family, its sources, as clips on a timeline. The sources are the
// channels of the list; a clip names one by its index. The clip controls of a family stand on the family's
// base, as list controls do (see CLayer), and say in Transfer where they store
//
//   record.Links(Channels);
//   TransferFlags(record);
//   record.Keys(Clips);
template <typename T>
class CClip : public CLayer<T> {
 public:
  std::vector<CClipKey> Clips;         // in the order of their times
  std::vector<uint8_t> ControlStatic;  // a flag for each source
  int32_t LastClip = 0;                // where the last search ended

  // Sources come with their flag.
  Result AddChannel(T*) final { return QV_E_INVALIDARG; }
  virtual Result AddSource(T* control, bool isStatic) {
    if (const Result result = CLayer<T>::AddChannel(control); result.Failed()) return result;
    ControlStatic.resize(this->Channels.size());
    ControlStatic.back() = isStatic;
    return QV_S_OK;
  }

  Result RemoveAllChannels() override {
    const Result result = CLayer<T>::RemoveAllChannels();
    ControlStatic.clear();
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
    parts.Each(ControlStatic, [](uint8_t) {});  // a copy without sources has no flags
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
    if (!record.Reading()) ControlStatic.resize(this->Channels.size());
    record.Array(ControlStatic);
    ControlStatic.resize(this->Channels.size());
    for (uint8_t& flag : ControlStatic) flag = flag != 0;
  }

  // The last clip that has begun at a time and whose source has something to show then. LastClip follows it.
  KeyMatch FindDefinedClip(Time time) {
    size_t index = 0;
    const auto start = static_cast<uint32_t>(LastClip);
    const KeyMatch match = FindTimeIndex(time, std::span<const CClipKey>(Clips), start, index);
    LastClip = match == KeyMatch::NoKeys ? 0 : static_cast<int32_t>(index);
    if (match != KeyMatch::NoKeys && match != KeyMatch::BeforeFirst) StepBackToDefinedClip(time);
    return match;
  }

  // Answers whether LastClip had to change.
  bool StepBackToDefinedClip(Time time) {
    for (int32_t index = LastClip; index >= 0; --index) {
      const CClipKey& clip = Clips[static_cast<size_t>(index)];
      const T* source = GetSource(clip);
      if (source && source->IsDefinedAt(GetLocalTime(time, clip)))
        return std::exchange(LastClip, index) != index;
    }
    return false;
  }

  // Whether a clip counts at a time: it plays, it persists, or it ends where the next one begins.
  bool IsClipActive(size_t index, Time time) const {
    const CClipKey& clip = Clips[index];
    const Time end = GetClipEnd(clip, GetSourceLength(clip));
    if (clip.Persist || time < end) return true;
    if (index + 1 >= Clips.size()) return false;
    const Time next = GetClipStart(Clips[index + 1]);
    return IsSameEvent(time, next) && IsSameEvent(end, next);
  }

  // The control's priority is that of the clip and its source together.
  void TakePriority(size_t index, Time time) {
    const CClipKey& clip = Clips[index];
    T* source = GetSource(clip);
    if (!source) return;
    const Time pass = clip.GetLoopStart(time, clip.GetLoopLength(source->GetScaledEndTime()));
    static_cast<void>(source->UpdatePriority(ToSourceTime(SubtractTimes(time, pass), clip)));
    this->Priority = source->Priority + clip.Priority;
  }

  // What a clip and its source say at a time; the control itself speaks where there is none.
  bool IsClipPersistentAt(const CClipKey* clip, Time time) const {
    const T* source = clip && clip->Persist ? GetSource(*clip) : nullptr;
    return source && source->IsPersistentAt(GetLocalTime(time, *clip));
  }
  float GetClipPriorityAt(const CClipKey* clip, Time time) const {
    const T* source = clip ? GetSource(*clip) : nullptr;
    return source ? clip->Priority + source->GetPriorityAt(GetLocalTime(time, *clip)) : this->Priority;
  }

  // With a source go its flag and its clips.
  void EraseChannel(size_t index) override {
    CLayer<T>::EraseChannel(index);
    if (index < ControlStatic.size())
      ControlStatic.erase(ControlStatic.begin() + static_cast<std::ptrdiff_t>(index));
    const auto source = static_cast<int32_t>(index);
    std::erase_if(Clips, [=](const CClipKey& clip) { return clip.ClipID == source; });
    for (CClipKey& clip : Clips) clip.ClipID -= clip.ClipID > source;
  }

 private:
  // Old files list a source once for each of its clips.
  void MergeDuplicateSources() {
    ControlStatic.resize(this->Channels.size());
    std::unordered_map<const T*, int32_t> places;
    std::vector<int32_t> renumbered;
    std::vector<CPointer<T>> sources;
    std::vector<uint8_t> flags;
    for (size_t index = 0; index < this->Channels.size(); ++index) {
      const CPointer<T>& source = this->Channels[index];
      const auto place = static_cast<int32_t>(sources.size());
      const auto [known, isNew] = places.try_emplace(source.Get(), place);
      const bool merges = source && !isNew;
      renumbered.push_back(merges ? known->second : place);
      if (merges) continue;
      sources.push_back(source);
      flags.push_back(ControlStatic[index]);
    }
    if (sources.size() == this->Channels.size()) return;
    this->Channels = std::move(sources);
    ControlStatic = std::move(flags);
    for (CClipKey& clip : Clips) {
      if (static_cast<uint32_t>(clip.ClipID) < renumbered.size())
        clip.ClipID = renumbered[static_cast<size_t>(clip.ClipID)];
    }
  }
};

}  // namespace QV
