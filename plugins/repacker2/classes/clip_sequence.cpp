#include "plugins/repacker2/classes/clip_sequence.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "engine/controls/old_clips.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/member_visitor.h"

namespace QV {
namespace {

float GetSourceLength(const ClipEntry& entry, const CControl& source) {
  return entry.Padding + source.GetEndTime() / source.Frequency;
}

// Of all passes, in the source's time.
float GetPlayedLength(const ClipEntry& entry, float sourceLength) {
  return sourceLength * static_cast<float>(entry.LoopCount) - entry.EndTime;
}

void TransferEntry(Record& record, ClipEntry& entry) {
  if (!record.Since(2, 3)) return TransferRawClip(record, entry);
  int32_t version[] = {2, 0};  // the layout is the same whatever it says
  record.Value(version);
  TransferClipFields(record, entry, true);
}

}  // namespace

std::optional<Time> ClipLocalTime(Time time, const ClipEntry& entry, const CControl& source) {
  const float length = GetSourceLength(entry, source);
  const float played = time * entry.Frequency;
  const float passes = length == 0 ? 0 : played / length;
  const float within = passes - std::floor(passes);

  float local = length * (entry.Reverse ? 1 - within : within);
  if (played <= entry.BeginTime) local = entry.Reverse ? length - entry.BeginTime : entry.BeginTime;
  else if (entry.LoopCount && played >= GetPlayedLength(entry, length))
    local = entry.Reverse ? entry.EndTime : length - entry.EndTime;
  if (!std::isfinite(local)) return std::nullopt;
  return ToTime(local);
}

void CClipEntries::TransferEntries(Record& record, float frequency) {
  if (record.Since(2, 1)) {
    record.List(RangeTime, sizeof(float), [&](Time& time) { record.FloatTime(time); });
    record.List(Entries, 36, [&](ClipEntry& entry) { TransferEntry(record, entry); });
    return;
  }
  TransferOldClips(record, Entries, false);
  for (const ClipEntry& entry : Entries) RangeTime.push_back(ToTime(frequency * entry.Time));
}

void CClipEntries::DescribeEntries(CMemberVisitor& visitor, std::u16string_view heading) {
  visitor.Open(heading);
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Close();
  visitor.Open(u"CClip Member");
  for (uint32_t i = 0; i < std::min(RangeTime.size(), Entries.size()); ++i) {
    ClipEntry& entry = Entries[i];
    visitor.OpenElement(i);
    visitor.Member(u"RangeTime", &RangeTime[i]);
    visitor.Member(u"Frequency", &entry.Frequency);
    visitor.Member(u"BeginTime", &entry.BeginTime);
    visitor.Member(u"EndTime", &entry.EndTime);
    visitor.Member(u"Priority", &entry.Priority);
    visitor.Member(u"Persist", &entry.Persist);
    visitor.Member(u"Reverse", &entry.Reverse);
    visitor.Member(u"ClipID", &entry.ClipID);
    visitor.Member(u"LoopCount", &entry.LoopCount);
    visitor.EnumMember(u"TransitionType", entry.TransitionType, TRANSITION_NAMES);
    visitor.Close();
  }
  visitor.Close();
}

Time CClipEntries::GetLastEntryEnd(const CControl& source) const {
  const ClipEntry& entry = Entries.back();
  if (entry.LoopCount == 0) return RangeTime.back() + std::numeric_limits<float>::max();
  const float end =
      RangeTime.back() + GetPlayedLength(entry, GetSourceLength(entry, source)) / entry.Frequency;
  return std::isfinite(end) ? end : TIME_ZERO;
}

bool CClipEntries::FollowEntry(Time local) {
  size_t index = 0;
  if (!HasEntries() ||
      FindTimeIndex(local, std::span<const Time>(RangeTime), LastIndex, index) == KeyMatch::BeforeFirst)
    return false;
  LastIndex = static_cast<uint32_t>(index);
  return true;
}

}  // namespace QV
