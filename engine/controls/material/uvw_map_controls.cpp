#include "engine/controls/material/uvw_map_controls.h"

#include <algorithm>
#include <span>

#include "engine/controls/keys.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/core/spatial/uvw_map.h"

namespace QV {

void CUvwMapControl::TransferFields(Record& record) {
  record.Array(UVWData);
  record.Times(UVWTime, 2, 3);
  if (record.Since(2, 2)) {
    if (!record.Reading() && TransitionType.size() < UVWTime.size()) TransitionType.resize(UVWTime.size());
    record.Array(TransitionType);
    if (TransitionType.size() < UVWTime.size()) record.Fail(QV_E_BADFORMAT);
  } else if (record.Reading()) {
    TransitionType.resize(UVWTime.size(),
                          record.Since(2, 0) ? ETransitionType::TT_LINEAR : ETransitionType::TT_STEP);
  }
  if (!record.Reading() || record.Since(2, 1)) return;
  for (Time& time : UVWTime) time = SubtractTimes(time, ToTime(Weight));  // it held the control's start
}

void CUvwMapControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  for (uint32_t key = 0; key < UVWTime.size(); ++key) {
    visitor.OpenElement(key);
    visitor.TimeMember(u"UVWTime", UVWTime[key]);
    if (key < UVWData.size()) visitor.Member(u"UVWData", &UVWData[key]);
    if (key < TransitionType.size())
      visitor.EnumMember(u"TransitionType", TransitionType[key], TRANSITION_NAMES);
    visitor.Close();
  }
}

Result CUvwMapControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  auto* map = GetTargetAs<CUvwMap>();
  if (!map) return QV_E_INVALIDARG;
  if (UVWTime.empty()) return QV_S_OK;
  const size_t count = map->UVW.size();
  if (UVWData.size() / UVWTime.size() < count) return QV_S_FALSE;

  const KeyInterval keys = FindTimesAround(MapRepeatTime(time), UVWTime, LastIndex);
  const auto from = std::span(UVWData).subspan(keys.Previous * count, count);
  const auto to = std::span(UVWData).subspan(keys.Next * count, count);
  const auto blend = [fraction = keys.Fraction](const auto& a, const auto& b) {
    return LerpVector3(a, b, fraction);
  };
  if (keys.Previous < TransitionType.size() && TransitionType[keys.Previous] == ETransitionType::TT_STEP)
    std::ranges::copy(from, map->UVW.begin());
  else std::ranges::transform(from, to, map->UVW.begin(), blend);
  return QV_S_OK;
}

void CUvwMapClipControl::TransferFields(Record& record) {
  record.Links(ChannelList, record.Since(2, 2));
  if (record.Since(2, 5)) record.Keys(Clips);
  else if (record.Since(2, 1)) TransferClipRecords(record, Clips, 2, 5, !record.Since(2, 3));
  else TransferOldClips(record, Clips, false);
  if (record.Since(2, 6)) TransferFlags(record);
}

void CUvwMapClipControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastClip);
}

Result CUvwMapClipControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  auto* map = GetTargetAs<CUvwMap>();
  if (!map) return QV_E_INVALIDARG;
  const Time local = MapRepeatTime(time);
  const CClipKey* clip = FollowClip(local);
  if (!clip) {
    map->OwnUVW.Restore(map->UVW);
    return QV_S_FALSE;
  }
  map->OwnUVW.Keep(map->UVW);
  const Result result = ApplyClip(*clip, local);
  map->OwnUVW.Note(map->UVW);
  return result;
}

int CUvwMapClipControl::QueryLatestEvent(Time time, Activity& best) const {
  const Time local = ScaleTime(time);
  const CClipKey* clip = FindBegunClip(local);
  if (!clip) return 0;
  static_cast<void>(const_cast<CUvwMapClipControl*>(this)->UpdatePriority(time));
  if (best.Priority < Priority) {
    best = {time, time, Priority};
    return 2;
  }
  // Among equals, the end of a clip is an event.
  const Time end = GetClipEnd(*clip, GetSourceLength(*clip));
  if (best.Priority != Priority || ScaleTime(best.Start) >= end || end > local) return 0;
  best.Start = best.End = UnscaleTime(end);
  return 1;
}

}  // namespace QV
