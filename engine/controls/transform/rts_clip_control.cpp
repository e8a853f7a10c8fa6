#include "engine/controls/transform/rts_clip_control.h"

#include <algorithm>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CRTSClipControl::Transfer(Record& record) {
  CRTSControl::Transfer(record);
  record.Level(Info);
  record.Links(Channels, record.Since(2, 3));
  if (record.Since(2, 6)) {
    TransferFlags(record);
    record.Keys(Clips);
  } else if (record.Since(2, 1)) {
    TransferClipRecords(record, Clips, 2, 5, !record.Since(2, 4));
    if (record.Since(2, 2)) TransferFlags(record);
  } else {
    TransferOldClips(record, Clips);
  }
}

void CRTSClipControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CRTSClipControl Member");
  visitor.Member(u"LastIndex", &LastClip);
  visitor.Close();
  CClip::DescribeMembers(visitor);
}

KeyMatch CRTSClipControl::FindClip(Time time, ClipPlace& place) const {
  return FindClipAt(time, Clips, static_cast<uint32_t>(LastClip), place);
}

const CClipKey* CRTSClipControl::FindStartedClip(Time time, int32_t start) const {
  ClipPlace place;
  const KeyMatch match = FindClipAt(time, Clips, static_cast<uint32_t>(start), place);
  return match == KeyMatch::NoKeys || match == KeyMatch::BeforeFirst ? nullptr : &Clips[place.Previous];
}

Result CRTSClipControl::UpdateControls(Time time) {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  const Time local = MapRepeatTime(time);
  ClipPlace place;
  const KeyMatch match = FindClip(local, place);
  LastClip = static_cast<int32_t>(place.Previous);
  Sticky.Enable = false;
  if (match == KeyMatch::NoKeys || match == KeyMatch::BeforeFirst) return ShowAheadOfClips();

  const bool steppedBack = StepBackToDefinedClip(local);
  const CClipKey& clip = Clips[static_cast<size_t>(LastClip)];
  const CClipKey* next = steppedBack || place.Next == place.Previous ? nullptr : &Clips[place.Next];
  return ShowClips(clip, next && GetSource(*next) ? next : nullptr, local, place.UntilNext);
}

// The first frame, but for a source that would take the target's own transform as its start.
Result CRTSClipControl::ShowAheadOfClips() {
  const CRTSControl* source = Clips.empty() ? nullptr : GetSource(Clips[0]);
  if (!source) {
    ResetFromSlaveMode();
  } else if (source->HoldsTargetTransform()) {
    CopyTransform(GetTarget()->Local, *GetTarget());
  } else {
    if (const Result result = EvaluateSource(Clips[0], Clips[0].Time); result.Failed()) return result;
    CopyTransform(source->Local, *source);
  }
  return QV_S_FALSE;
}

Result CRTSClipControl::ShowClips(const CClipKey& clip, const CClipKey* next, Time time, Time untilNext) {
  const CRTSControl* source = GetSource(clip);
  if (!source) {
    ResetFromSlaveMode();
    return QV_S_FALSE;
  }
  if (const Result result = EvaluateSource(clip, time); result.Failed()) return result;
  const Time limit = next ? next->Time : TIME_ENDLESS;
  if (!next || (untilNext != 0 && static_cast<float>(untilNext) > next->TransitionRange)) {
    CopyTransform(source->Local, *source);
    TakeSticky(source->Sticky, clip.Time, limit);
    return QV_S_OK;
  }

  // Both clips may play the same source.
  const CRts from = source->Local;
  const StickyRange sticky = source->Sticky;
  const CRTSControl& following = *GetSource(*next);
  if (const Result result = EvaluateSource(*next, next->Time); result.Failed()) return result;
  if (untilNext == 0) {
    CopyTransform(following.Local, following);
    TakeSticky(following.Sticky, next->Time, TIME_ENDLESS);
    return QV_S_OK;
  }
  const auto between = static_cast<float>(SubtractTimes(GetClipStart(*next), GetClipStart(clip)));
  const float left = static_cast<float>(untilNext) / std::min(between, next->TransitionRange);
  Local = InterpolateRts(from, following.Local, 1 - EaseByTransitionKey(left, *next));
  UpdateWorldParts();
  TakeSticky(sticky, clip.Time, limit);
  return QV_S_OK;
}

Result CRTSClipControl::EvaluateSource(const CClipKey& clip, Time time) const {
  return GetSource(clip)->UpdateControls(GetLocalTime(time, clip));
}

// The source's range lies on its own timeline.
void CRTSClipControl::TakeSticky(StickyRange sticky, Time start, Time limit) {
  if (sticky.Enable) {
    sticky.Start = AddTimes(sticky.Start, start);
    sticky.End = std::min(AddTimes(sticky.End, start), limit);
  }
  Sticky = sticky;
}

Result CRTSClipControl::UpdatePriority(Time time) {
  Priority = 0;
  if (!Active) return QV_S_FALSE;
  const Time local = ScaleTime(time);
  ClipPlace place;
  const KeyMatch match = FindClip(local, place);
  LastClip = static_cast<int32_t>(place.Previous);
  if (match == KeyMatch::NoKeys || match == KeyMatch::BeforeFirst) return QV_S_FALSE;
  const size_t index = place.Playing();
  const bool isAtEnd = local == GetClipEnd(Clips[index], GetSourceLength(Clips[index]));
  if (isAtEnd || IsClipActive(index, local)) TakePriority(index, local);
  return QV_S_OK;
}

Result CRTSClipControl::RaiseLinkedDataUpdateDepth(Time time, int32_t& depth) {
  const Time local = MapRepeatTime(time);
  const CClipKey* clip = FindStartedClip(local, LastClip);
  CRTSControl* source = clip ? GetSource(*clip) : nullptr;
  return source ? source->RaiseLinkedDataUpdateDepth(GetLocalTime(local, *clip), depth) : QV_S_OK;
}

int CRTSClipControl::QueryLatestEvent(Time time, Activity& best) const {
  if (!Active) return 0;
  const Time local = ScaleTime(time);
  ClipPlace place;
  if (FindClip(local, place) == KeyMatch::NoKeys) return 0;
  return QueryInOwnTime(
      best, [this](Time t) { return ScaleTime(t); }, [this](Time t) { return UnscaleTime(t); },
      [&](Activity& own) { return Timeline().QueryLatestEvent(local, place.Playing(), own); });
}

void CRTSClipControl::CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const {
  if (!Active) return;
  const Time local = ScaleTime(time);
  ClipPlace place;
  static_cast<void>(FindClip(local, place));
  std::vector<ActiveStart> own;
  Timeline().CollectActiveStarts(local, ScaleTime(duration), place.Previous, own);
  for (const ActiveStart& start : own)
    starts.push_back({UnscaleTime(start.Start), start.Priority, start.Range});
}

bool CRTSClipControl::IsPersistentAt(Time time) const {
  const Time local = MapRepeatTime(time);
  return IsClipPersistentAt(FindStartedClip(local, 0), local);
}

float CRTSClipControl::GetPriorityAt(Time time) const {
  const Time local = MapRepeatTime(time);
  return GetClipPriorityAt(FindStartedClip(local, 0), local);
}

}  // namespace QV
