#include "engine/core/clip_key.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CClipKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(TransitionRange);
  record.Value(ClipID);
  record.Value(LoopCount);
  record.Value(BeginTime);
  record.Value(EndTime);
  record.Value(Padding);
  record.Value(Frequency);
  record.Value(Persist);
  record.Value(Priority);
  record.Value(Reverse);
  record.Value(TimeWarpType);
  record.Value(TimeWarpStrength);
  if (record.Since(1, 1)) record.Value(Channel);
}

void CClipKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"TransitionRange", &TransitionRange);
  visitor.Member(u"ClipID", &ClipID);
  visitor.Member(u"LoopCount", &LoopCount);
  visitor.TimeMember(u"BeginTime", BeginTime);
  visitor.TimeMember(u"EndTime", EndTime);
  visitor.TimeMember(u"Padding", Padding);
  visitor.Member(u"Frequency", &Frequency);
  visitor.Member(u"Persist", &Persist);
  visitor.Member(u"Priority", &Priority);
  visitor.Member(u"Reverse", &Reverse);
  visitor.EnumMember(u"TimeWarpType", TimeWarpType, TransitionNames);
  visitor.Member(u"TimeWarpStrength", &TimeWarpStrength);
  visitor.Member(u"Channel", &Channel);
  CTransitionKey::DescribeMembers(visitor);
}

Time CClipKey::GetLoopLength(QV::Time sourceLength) const {
  return RoundToInt(static_cast<float>(int64_t{sourceLength} + Padding) / Frequency);
}

Time CClipKey::GetLoopStart(QV::Time time, QV::Time loopLength) const {
  if (loopLength == 0) return Time;
  int64_t pass = (int64_t{time} - Time) / loopLength;
  if (LoopCount && pass >= LoopCount) pass = LoopCount - 1;
  return static_cast<QV::Time>(Time + pass * loopLength);
}

namespace {

// A time that records up to version 2.00 stored as a float.
Time ReadOldTime(Record& record, bool asFloat) {
  Time time = 0;
  float old = 0;
  if (asFloat) record.Value(old);
  else record.Value(time);
  return asFloat ? RoundToInt(old) : time;
}

}  // namespace

void LegacyClipRecord::Read(Record& record, bool raw) {
  const int32_t version = raw ? 0 : record.VersionPair();
  const bool floatTimes = version < 201;

  record.Value(Frequency);
  record.Value(ClipID);
  record.Value(LoopCount);
  BeginTime = ReadOldTime(record, floatTimes);
  EndTime = ReadOldTime(record, floatTimes);
  record.Value(TransitionRange);
  record.Value(Priority);
  if (raw) {
    record.Skip<float>();
    record.Value(Persist);
    return record.SkipBytes(3);
  }
  Padding = ReadOldTime(record, floatTimes);
  record.Value(Persist);
  record.Value(TransitionType);
  record.Value(Reverse);
  if (version < 202) return;
  record.Skip<float>();  // a transition strength that never took effect
  record.Value(TimeWarpType);
  record.Value(TimeWarpStrength);
}

CClipKey LegacyClipRecord::ToClipKey(Time time) const {
  CClipKey key;
  key.Time = time;
  key.Frequency = Frequency;
  key.ClipID = ClipID;
  key.LoopCount = static_cast<uint32_t>(LoopCount);
  key.BeginTime = BeginTime;
  key.EndTime = EndTime;
  key.Padding = Padding;
  key.TransitionRange = TransitionRange;
  key.Priority = Priority;
  key.Persist = Persist;
  key.TransitionType = TransitionType;
  key.Reverse = Reverse;
  key.TimeWarpType = TimeWarpType;
  key.TimeWarpStrength = TimeWarpStrength;
  return key;
}

CClipKey ReadOldClipRecord(Record& record, bool hasTransitionRange) {
  CClipKey key;
  key.Time = ReadOldTime(record, true);
  if (hasTransitionRange) record.Value(key.TransitionRange);
  record.Value(key.ClipID);
  record.Value(key.LoopCount);
  if (key.LoopCount == 0) key.LoopCount = 1;
  key.BeginTime = ReadOldTime(record, true);
  key.EndTime = ReadOldTime(record, true);
  return key;
}

}  // namespace QV
