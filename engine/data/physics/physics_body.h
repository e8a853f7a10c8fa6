#pragma once

#include <vector>

#include "engine/core/animation/control.h"
#include "engine/data/physics/physics_types.h"

namespace QV {

// Makes its target a body for the host's simulation. It writes nothing into the target: evaluating it runs
// its own controls and those of its EvaluatedObjects.
class CPhysicsBody : public Stored<CPhysicsBody, CControl, "CPhysicsBody", 1, 2> {
 public:
  bool BodyActive = false;  // takes part in the simulation, whether or not the control is Active
  EPhysicsObjectType ObjectType = EPhysicsObjectType::OT_Rigid;
  float RigidMass = 0.1f;
  ERigidBodyState RigidState = ERigidBodyState::RT_Dynamic;
  EPhysicsShapeType RigidShapeType = EPhysicsShapeType::ST_Box;
  EPhysicsAxisType RigidShapeAxisType = EPhysicsAxisType::AT_X;
  float RigidFriction = 0.5f;
  float RigidElasticity = 0.3f;
  float RigidLinearDamping = 0;
  float RigidAngularDamping = 0;
  float RigidMargin = 0.04f;
  std::vector<CPointer<CTamor>> EvaluatedObjects;  // null where a file had no such object
  std::vector<CPointer<CBase>> AttachedObjects;    // a copy shares the objects of both lists

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override;

  Result UpdateControls(Time time) override { return UpdateSubControls(time); }
  Result ApplyControls(Time time) override;  // goes on past what fails
  Result ApplyTransform() override { return QV_S_FALSE; }
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return TIME_ZERO; }
  bool IsDataControl() const override { return true; }
};

}  // namespace QV
