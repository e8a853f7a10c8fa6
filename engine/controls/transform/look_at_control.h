#pragma once

#include <vector>

#include "engine/controls/keys.h"
#include "engine/controls/transform/look_aim.h"
#include "engine/controls/transform/rts_control.h"

namespace QV {

// Turns its target to look at other objects, from the way in which it stands already.
class CLookAtControl : public Stored<CLookAtControl, CRTSControl, "CLookAtControl", 2, 5> {
 public:
  struct CLookKey : StoredKey<CLookKey, CTransitionKey, "CLookAtControl", "CLookKey", 1, 2>, CLookAim {
    CLink<CSpatial> TargetObject;  // null leaves the control's target as it stands
    CLink<CSpatial> RefObject;     // whose Y axis is up; null for BasicAxis
    [[no_unique_address]] StoredForm<CVector3<float>> StoredOffset = {};
    [[no_unique_address]] StoredForm<float> StoredLimit = {};

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CLookKey> Keys;          // in the order of their times
  CVector3<float> BasicAxis{0, 0, 1};  // to turn about, in the world

  CLookAtControl() { SlaveMode = ESlaveMode::SM_CURRENT_WORLD; }

  void Transfer(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Keys.empty() || CRTSControl::HasContent(); }

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override { return GetLastKeyTime(Keys); }
  bool FollowsObjects() const override { return true; }
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;

 private:
  void TransferOldKeys(Record& record);
  CQuaternion AimAt(Time time);
  CQuaternion AimOf(const CLookKey& key) const;

  int32_t lastKey = 0;
};

}  // namespace QV
