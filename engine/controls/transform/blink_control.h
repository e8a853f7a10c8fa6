#pragma once

#include <vector>

#include "engine/controls/transform/rts_control.h"
#include "engine/core/animation/time_key.h"

namespace QV {

// Pulls its target to the place of another object and to a rotation of its own, by a weight that is keyed.
class CBlinkControl : public Stored<CBlinkControl, CRTSControl, "CBlinkControl", 1, 3> {
 public:
  struct CKey {
    QV::Time Time = TIME_ZERO;
    float Weight = 0;
    ETransitionType TransitionType = ETransitionType::TT_LINEAR;
  };

  CLink<CSpatial> Dst;
  CQuaternion Offset;        // turns the target's basis
  bool Contraint = false;    // whether the target stays above the plane of ConstraintSpace
  CMatrix4 ConstraintSpace;  // seen from Dst
  std::vector<CKey> Keys;    // in the order of their times
  Unassigned<int32_t> LastIndex = 0;

  CBlinkControl() { SlaveMode = ESlaveMode::SM_CURRENT_WORLD; }

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return Dst || CRTSControl::HasContent(); }

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override;
  bool FollowsObjects() const override { return true; }
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;

 private:
  void PullTowardsDst(float weight);
  void StayAbovePlane();
};

}  // namespace QV
