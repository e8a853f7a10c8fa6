#pragma once

#include "engine/controls/clip.h"
#include "engine/controls/transform/rts_control.h"

namespace QV {

// Plays transform controls as clips. A clip goes over into the next one's first frame within the next one's
// TransitionRange before that begins.
class CRTSClipControl : public Stored<CRTSClipControl, CClip<CRTSControl>, "CRTSClipControl", 2, 6> {
 public:
  void Transfer(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;

  Result UpdatePriority(Time time) override;
  Result RaiseLinkedDataUpdateDepth(Time time, int32_t& depth) override;
  int QueryLatestEvent(Time time, Activity& best) const override;
  void CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const override;
  bool IsPersistentAt(Time time) const override;
  float GetPriorityAt(Time time) const override;

 private:
  KeyMatch FindClip(Time time, ClipPlace& place) const;
  const CClipKey* FindStartedClip(Time time, int32_t start) const;  // null before the first one

  Result ShowAheadOfClips();
  Result ShowClips(const CClipKey& clip, const CClipKey* next, Time time, Time untilNext);
  Result EvaluateSource(const CClipKey& clip, Time time) const;
  void TakeSticky(StickyRange sticky, Time start, Time limit);
};

}  // namespace QV
