#include "engine/core/animation/clip_key.h"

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
  visitor.EnumMember(u"TimeWarpType", TimeWarpType, TRANSITION_NAMES);
  visitor.Member(u"TimeWarpStrength", &TimeWarpStrength);
  visitor.Member(u"Channel", &Channel);
  CTransitionKey::DescribeMembers(visitor);
}

Time CClipKey::GetLoopLength(QV::Time sourceLength) const {
  return ToTime(static_cast<float>(static_cast<double>(sourceLength) + Padding) / Frequency);
}

Time CClipKey::GetLoopStart(QV::Time time, QV::Time loopLength) const {
  if (loopLength == 0) return Time;
  double pass = std::trunc((static_cast<double>(time) - Time) / loopLength);
  if (LoopCount && pass >= LoopCount) pass = LoopCount - 1;
  return ToTime(Time + pass * loopLength);
}

}  // namespace QV
