#include "engine/controls/transform/rts_clip_control.h"

#include <algorithm>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CRTSClipControl::TransferFields(Record& record) {
  record.Links(ChannelList, record.Since(2, 3));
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

void CRTSClipControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastClip);
}

Result CRTSClipControl::UpdateControls(Time time) {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  const Time local = MapRepeatTime(time);
  const ClipChoice choice = ChooseClips(local);
  Sticky.Enable = false;
  return choice.Clip ? ShowClips(choice, local) : ShowAheadOfClips();
}

// The first frame, but for a source that would take the target's own transform as its start.
Result CRTSClipControl::ShowAheadOfClips() {
  const CRTSControl* source = Clips.empty() ? nullptr : GetSource(Clips[0]);
  if (!source) {
    ResetFromSlaveMode();
  } else if (source->HoldsTargetTransform()) {
    StayInPlace();
  } else {
    if (const Result result = EvaluateSource(Clips[0], Clips[0].Time); result.Failed()) return result;
    CopyTransform(source->Local, *source);
  }
  return QV_S_FALSE;
}

Result CRTSClipControl::ShowClips(const ClipChoice& choice, Time time) {
  const CClipKey& clip = *choice.Clip;
  const CClipKey* next = choice.Next;
  const CRTSControl* source = GetSource(clip);
  if (!source) {
    ResetFromSlaveMode();
    return QV_S_FALSE;
  }
  if (const Result result = EvaluateSource(clip, time); result.Failed()) return result;
  const Time limit = next ? next->Time : TIME_ENDLESS;
  if (!choice.Weight) {
    CopyTransform(source->Local, *source);
    TakeSticky(source->Sticky, clip.Time, limit);
    return QV_S_OK;
  }

  // Both clips may play the same source.
  const CRts from = source->Local;
  const StickyRange sticky = source->Sticky;
  const CRTSControl& following = *GetSource(*next);
  if (const Result result = EvaluateSource(*next, next->Time); result.Failed()) return result;
  Local = InterpolateRts(from, following.Local, *choice.Weight);
  UpdateWorldParts();
  TakeSticky(sticky, clip.Time, limit);
  return QV_S_OK;
}

Result CRTSClipControl::EvaluateSource(const CClipKey& clip, Time time) const {
  return PlayClip(clip, time, &CRTSControl::UpdateControls);
}

// The source's range lies on its own timeline.
void CRTSClipControl::TakeSticky(StickyRange sticky, Time start, Time limit) {
  if (sticky.Enable) {
    sticky.Start = AddTimes(sticky.Start, start);
    sticky.End = std::min(AddTimes(sticky.End, start), limit);
  }
  Sticky = sticky;
}

Result CRTSClipControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  if (Clips.empty() || !FollowsObjects()) return QV_S_OK;
  const auto raise = [&](const CClipKey& clip, Time at) {
    CRTSControl* source = GetSource(clip);
    return source ? source->RaiseLinkedDataUpdateDepth(GetLocalTime(at, clip), depth) : QV_S_OK;
  };
  const Time local = MapRepeatTime(time);
  const ClipChoice choice = ChooseClips(local);
  if (!choice.Clip) return raise(Clips[0], Clips[0].Time);
  const Result result = raise(*choice.Clip, local);
  return result.Ok() && choice.Weight ? raise(*choice.Next, choice.Next->Time) : result;
}

}  // namespace QV
