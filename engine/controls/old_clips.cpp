#include "engine/controls/old_clips.h"

#include "engine/controls/keys.h"
#include "engine/core/record.h"

namespace QV {
namespace {

void TransferTime(Record& record, Time& time, bool asFloat) {
  if (asFloat) return record.FloatTime(time);
  int32_t whole = RoundToInt(time);
  record.Value(whole);
  if (record.Reading()) time = ToTime(whole);
}

void TransferVersionedRecord(Record& record, CClipKey& clip) {
  int32_t stored[] = {2, 0};
  record.Value(stored);
  const bool floatTimes = stored[0] < 2 || (stored[0] == 2 && stored[1] < 1);
  const bool hasTimeWarp = stored[0] > 2 || (stored[0] == 2 && stored[1] >= 2);

  TransferClipFields(record, clip, floatTimes);
  if (!hasTimeWarp) return;
  record.Skip<float>();  // a transition strength that never took effect
  record.Value(clip.TimeWarpType);
  record.Value(clip.TimeWarpStrength);
}

}  // namespace

void TransferRawClip(Record& record, CClipKey& clip) {
  record.Value(clip.Frequency);
  record.Value(clip.ClipID);
  record.Value(clip.LoopCount);
  record.FloatTime(clip.BeginTime);
  record.FloatTime(clip.EndTime);
  record.Value(clip.TransitionRange);
  record.Value(clip.Priority);
  record.Skip<float>();
  record.Value(clip.Persist);
  record.SkipBytes(3);
}

void TransferClipFields(Record& record, CClipKey& clip, bool floatTimes) {
  record.Value(clip.Frequency);
  record.Value(clip.ClipID);
  record.Value(clip.LoopCount);
  TransferTime(record, clip.BeginTime, floatTimes);
  TransferTime(record, clip.EndTime, floatTimes);
  record.Value(clip.TransitionRange);
  record.Value(clip.Priority);
  TransferTime(record, clip.Padding, floatTimes);
  record.Value(clip.Persist);
  record.Value(clip.TransitionType);
  record.Value(clip.Reverse);
}

void TransferClipRecords(Record& record, std::vector<CClipKey>& clips, int32_t major, int32_t minor,
                         bool raw) {
  KeyColumns columns(record, clips);
  columns.Times(major, minor);
  columns.Records(36, [&](CClipKey& clip) {
    if (raw) TransferRawClip(record, clip);
    else TransferVersionedRecord(record, clip);
  });
}

void TransferOldClips(Record& record, std::vector<CClipKey>& clips, bool hasTransitionRange) {
  record.List(clips, hasTransitionRange ? 24 : 20, [&](CClipKey& clip) {
    record.FloatTime(clip.Time);
    if (hasTransitionRange) record.Value(clip.TransitionRange);
    record.Value(clip.ClipID);
    record.Value(clip.LoopCount);
    if (record.Reading() && clip.LoopCount == 0) clip.LoopCount = 1;
    record.FloatTime(clip.BeginTime);
    record.FloatTime(clip.EndTime);
  });
}

}  // namespace QV
