#pragma once

#include <functional>
#include <vector>

#include "engine/controls/keys.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/buffer.h"
#include "engine/core/math/vector.h"
#include "engine/data/physics/physics_types.h"

namespace QV {

// What the controls that replay a simulation have in common. Each key holds until the next one, whether the
// control is Active or not.
class CReplayControl : public CDataControl {
 public:
  int32_t LastIndex = 0;  // of the key that was found last

 protected:
  // The target searches its new keys from the first.
  Result Assign(CReplayControl& target, ReleaseList& released, const std::function<void()>& assignment);
};

// Gives a CRopeConstraint the shapes that were recorded for it.
class CPhysicsRopeConstraintControl
    : public Stored<CPhysicsRopeConstraintControl, CReplayControl, "CPhysicsRopeConstraintControl", 1, 0> {
 public:
  struct CXYZBufferKey
      : StoredKey<CXYZBufferKey, CTimeKey, "CPhysicsRopeConstraintControl", "CXYZBufferKey"> {
    CBuffer<CVector3<float>> XYZBuffer;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CXYZBufferKey> XYZBufferKeys;
  Unassigned<CBuffer<CVector3<float>>> CurrentNodes;  // evaluated; none leave the rope as it is

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override;
  Time GetEndTime() const override;
  bool IsDefinedAt(Time time) const override { return HasReachedKeys(ScaleTime(time), XYZBufferKeys); }
};

// Switches the RigidState of a CPhysicsBody.
class CPhysicsRigidStateControl
    : public Stored<CPhysicsRigidStateControl, CReplayControl, "CPhysicsRigidStateControl", 1, 0> {
 public:
  struct CStateKey : StoredKey<CStateKey, CTimeKey, "CPhysicsRigidStateControl", "CStateKey"> {
    ERigidBodyState RigidType = ERigidBodyState::RT_Dynamic;

    void Transfer(Record& record);
    void DescribeMembers(CMemberVisitor& visitor);
  };

  std::vector<CStateKey> StateKeys;
  ERigidBodyState CurrentState = ERigidBodyState::RT_Dynamic;  // evaluated

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override;
  Time GetEndTime() const override;
  bool IsDefinedAt(Time time) const override { return HasReachedKeys(ScaleTime(time), StateKeys); }
};

}  // namespace QV
