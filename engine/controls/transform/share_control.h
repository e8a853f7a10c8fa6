#pragma once

#include <vector>

#include "engine/controls/transform/rts_control.h"

namespace QV {

// The axis about which a rotation twists; what is left of it swings that axis.
enum class ETwistAxis : int32_t { AxisX, AxisY, AxisZ };

// Gives its target weighted parts of other objects' transforms: the scales and translations are added up, the
// rotations follow on each other. It doesn't depend on the time.
class CShareControl : public Stored<CShareControl, CRTSControl, "CShareControl", 2, 6> {
 public:
  struct CPart {
    bool Active = false;
    float Weight = 1;
  };
  struct CShare {
    CPart RY;   // the rotation's twist
    CPart RXZ;  // and its swing; with either of them active, both count
    CPart TX, TY, TZ, S;
    ETwistAxis AxisType = ETwistAxis::AxisX;
    CLink<CSpatial> Reference;  // null for the target itself at rest
  };

  std::vector<CShare> Shares;
  CVector3<float> SOffset{1, 1, 1};  // the rest is applied to the result
  CVector3<float> ROffset;           // angles about the X, Y and Z axis
  CVector3<float> TOffset;
  bool OffsetMode = false;  // rotations count from where the objects are at rest
  int32_t LastIndex = 0;    // only shown

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Shares.empty() || CRTSControl::HasContent(); }

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override { return TIME_ZERO; }
  bool FollowsObjects() const override { return true; }
  Result RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;

 private:
  void TransferOldShares(Record& record);
  CRts SumShares(const CRts& basis) const;
};

}  // namespace QV
