#pragma once

#include <array>
#include <limits>
#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/core/math/vector.h"
#include "engine/core/records/custom_data.h"
#include "engine/data/physics/physics_types.h"

namespace QV {

// The physics of a scene object in one record: its body and one joint, with the settings for each kind of
// joint side by side. Unlike a constraint, it doesn't take its target along into a file.
class CPhysicsData : public Stored<CPhysicsData, CCustomData, "CPhysicsData", 1, 2> {
 public:
  bool Active = true;
  EPhysicsObjectType ObjectType = EPhysicsObjectType::OT_Rigid;
  float RigidMass = 0;
  ERigidBodyState RigidType = ERigidBodyState::RT_Dynamic;
  EPhysicsShapeType ShapeType = EPhysicsShapeType::ST_Box;
  EPhysicsAxisType ShapeAxisType = EPhysicsAxisType::AT_Z;
  float Friction = 0.5f;
  float Elasticity = 0.3f;
  float LinearDamping = 0;
  float AngularDamping = 0.5f;
  bool Frozen = false;

  CLink<CTamor> ConstraintTarget;
  ERigidConstraintType RigidConstraintType = ERigidConstraintType::RCT_None;
  bool ConstraintCollision = true;
  float ConstraintBreakingThreshold = std::numeric_limits<float>::max();

  ERigidConstraintLimitType PointPointLimitType = ERigidConstraintLimitType::RCLT_LIMITED;
  CVector3<float> PointPointLowerAngleLimit, PointPointUpperAngleLimit;

  ERigidConstraintLimitType HingeLimitType = ERigidConstraintLimitType::RCLT_LIMITED;
  EPhysicsAxisType HingeLimitAxisType = EPhysicsAxisType::AT_X;
  float HingeLowerAngleLimit = 0, HingeUpperAngleLimit = 0;

  float SlideLowerLimit = 0, SlideUpperLimit = 0;

  ERigidConstraintLimitType GenericLimitType = ERigidConstraintLimitType::RCLT_LIMITED;
  CVector3<float> GenericLowerLinearLimit, GenericUpperLinearLimit;
  CVector3<float> GenericLowerAngleLimit, GenericUpperAngleLimit;

  float SpringStiffness = 39.48f;
  float SpringDamping = 0.3f;
  std::array<bool, 6> SpringAxisState{};
  std::array<float, 6> SpringRestPoint{};
  CVector3<float> SpringLowerLinearLimit, SpringUpperLinearLimit;
  CVector3<float> SpringLowerAngleLimit, SpringUpperAngleLimit;

  // Only the host knows what these mean.
  float ExtraFloat1 = 0.2f, ExtraFloat2 = 0, ExtraFloat3 = 0;
  int32_t ExtraInt1 = 10;
  CVector3<float> ExtraVector;
  bool ExtraFlag = false;
  int32_t ExtraValue1 = 0, ExtraValue2 = 0, ExtraValue3 = 0;

  std::vector<CPointer<CBase>> AttachedObjects;  // a copy shares them

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return ConstraintTarget || CCustomData::HasContent(); }

 private:
  void TransferJoints(Record& record);
  void TransferSpring(Record& record);
};

}  // namespace QV
