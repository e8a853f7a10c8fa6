#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/transform/rts_control.h"

namespace QV {

// Makes its target follow other objects, one after the other, as if they were its parent.
class CLinkControl : public Stored<CLinkControl, CRTSControl, "CLinkControl", 2, 8> {
 public:
  struct CLinkKey : StoredKey<CLinkKey, CTimeKey, "CLinkControl", "CLinkKey"> {
    CLink<CSpatial> LinkObject;  // followed from this time on; null for none
    CRts Adjust;                 // of the target as the object sees it
    int32_t Inherited = OWN_SCALE;
    [[no_unique_address]] StoredForm<CMatrix4> StoredAdjust = {};

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  // What the last evaluation found; a copy has had none.
  struct Evaluation {
    int32_t LastIndex = -1;          // -1 before the first key
    CLink<CSpatial> LastLinkObject;  // the target's parent then
  };

  std::vector<CLinkKey> Keys;           // in the order of their times
  CVector3<float> ShareRatio{1, 1, 1};  // divides the place of the followed object
  Personal<Evaluation> Last;

  CLinkControl() { SlaveMode = ESlaveMode::SM_CURRENT_WORLD; }

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Keys.empty() || CRTSControl::HasContent(); }

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
  bool IsDefinedAt(Time time) const override { return HasReachedKeys(time, Keys); }
  bool DependsOnOtherObjects() const override { return true; }
  bool HoldsTargetTransform() const override { return true; }

  int QueryLatestEvent(Time time, Activity& best) const override;
  void CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const override;
  bool FollowsObjects() const override { return true; }
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;

 private:
  void TransferColumns(Record& record);
  size_t FindKey(Time time) const;  // the one in force at a time at which there is one
  void Follow(const CLinkKey& key);
};

}  // namespace QV
