#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/core/animation/clip_key.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

// Of a clip key, an entry has neither the time nor the channel, the time warp or the transition's strength.
using ClipEntry = CClipKey;

// What an entry's source shows so long after the entry's start; none where its values lead to no time.
std::optional<Time> ClipLocalTime(Time time, const ClipEntry& entry, const CControl& source);

// Which source plays when, and how. With more entries than start times, or fewer, nothing plays.
struct CClipEntries {
  std::vector<Time> RangeTime;  // where each entry starts, ascending
  std::vector<ClipEntry> Entries;
  uint32_t LastIndex = 0;  // where the last search ended

  // The oldest start times were counted before the control's frequency.
  void TransferEntries(Record& record, float frequency);
  void DescribeEntries(CMemberVisitor& visitor, std::u16string_view heading);

  bool HasEntries() const { return !Entries.empty() && Entries.size() == RangeTime.size(); }
  Time GetLastEntryEnd(const CControl& source) const;

  // Moves LastIndex to the entry that has started last at a time; false when none has.
  bool FollowEntry(Time local);
};

// A control that plays others of its family one after the other. Unlike the channels of a CLayer these know
// nothing of it, and its copies share them. One that has no target when it plays gets this control's.
template <typename T>
class CClipSequence : public T, public CClipEntries {
 public:
  std::vector<CPointer<T>> Sources;  // null where a file had no such object

  T* GetSource(const ClipEntry& entry) const {
    const auto index = static_cast<uint32_t>(entry.ClipID);
    return index < Sources.size() ? Sources[index].Get() : nullptr;
  }

  void ForEachPart(Parts& parts) override {
    T::ForEachPart(parts);
    parts.Own(Sources, SourceRules());
    parts.Count({.Frame = parts.StepsOf(Sources).End});
  }

  void EnumerateSubObjects(CSubObjectVisitor& visitor) override {
    PartEnumerator parts(visitor);
    parts.Own(Sources);
    T::ForEachPart(parts);
  }

  // Takes any target, in place of the one that it has.
  Result SetTarget(CTamor* object) override {
    this->Object = object;
    this->Modified = true;
    return QV_S_OK;
  }

  Result ApplyControls(Time time) override {
    if (!this->Active) return QV_S_FALSE;
    if (!this->Object) return QV_E_INVALIDARG;
    const Time local = this->MapRepeatTime(time);
    if (!FollowEntry(local)) return Wait();
    T* source = GetSource(Entries[LastIndex]);
    if (!source) return QV_S_FALSE;
    if (!source->Object) static_cast<void>(source->SetTarget(this->Object));
    return Play(*source, Entries[LastIndex], local - RangeTime[LastIndex]);
  }

  Time GetEndTime() const override {
    const T* source = HasEntries() ? GetSource(Entries.back()) : nullptr;
    return source ? GetLastEntryEnd(*source) : TIME_ZERO;
  }

 protected:
  virtual unsigned SourceRules() const { return Parts::SharedByCopy | Parts::Unmerged | Parts::Evaluated; }

  virtual Result Wait() { return QV_S_FALSE; }  // ahead of the first entry

  // The time counts from the entry's start.
  virtual Result Play(T& source, const ClipEntry& entry, Time time) = 0;

  void TransferAs(Record& record, const ClassInfo& info) {
    T::Transfer(record);
    record.Level(info);
    record.Links(Sources, record.Since(2, 2));
    TransferEntries(record, this->Frequency);
  }

  void DescribeAs(CMemberVisitor& visitor, std::u16string_view heading) {
    DescribeEntries(visitor, heading);
    CDataControl::DescribeMembers(visitor);
  }
};

}  // namespace QV
