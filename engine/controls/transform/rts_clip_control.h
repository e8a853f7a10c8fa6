#pragma once

#include "engine/controls/clip.h"
#include "engine/controls/transform/rts_control.h"

namespace QV {

// Plays transform controls as clips. A clip goes over into the next one's first frame within the next one's
// TransitionRange before that begins.
class CRTSClipControl
    : public Stored<CRTSClipControl, CClip<CRTSControl, ClipSearch::ByStart>, "CRTSClipControl", 2, 6> {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;

  Result UpdatePriority(Time time) override { return UpdateClipPriority(ScaleTime(time)); }
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;
  int QueryLatestEvent(Time time, Activity& best) const override { return QueryLatestClipEvent(time, best); }
  void CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const override {
    CollectClipStarts(time, duration, starts);
  }
  bool IsPersistentAt(Time time) const override { return IsClipPersistentAt(MapRepeatTime(time)); }
  float GetPriorityAt(Time time) const override { return GetClipPriorityAt(MapRepeatTime(time)); }

 private:
  Result ShowAheadOfClips();
  Result ShowClips(const ClipChoice& choice, Time time);
  Result EvaluateSource(const CClipKey& clip, Time time) const;
  void TakeSticky(StickyRange sticky, Time start, Time limit);
};

}  // namespace QV
