#pragma once

#include <array>

#include "engine/core/buffer.h"
#include "engine/data/physics/base_constraint.h"

namespace QV {

// A ball joint.
class CPointPointConstraint
    : public Stored<CPointPointConstraint, CBaseConstraint, "CPointPointConstraint", 1, 1> {
 public:
  ERigidConstraintLimitType LimitTypeX = ERigidConstraintLimitType::RCLT_LIMITED;
  ERigidConstraintLimitType LimitTypeY = ERigidConstraintLimitType::RCLT_LIMITED;
  ERigidConstraintLimitType LimitTypeZ = ERigidConstraintLimitType::RCLT_LIMITED;
  CVector3<float> LowerAngleLimit;
  CVector3<float> UpperAngleLimit;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// A joint that turns about one axis.
class CHingeConstraint : public Stored<CHingeConstraint, CBaseConstraint, "CHingeConstraint", 1, 0> {
 public:
  ERigidConstraintLimitType LimitType = ERigidConstraintLimitType::RCLT_LIMITED;
  EPhysicsAxisType LimitAxisType = EPhysicsAxisType::AT_X;
  float LowerAngleLimit = 0;
  float UpperAngleLimit = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// A joint that moves along a line.
class CSlideConstraint : public Stored<CSlideConstraint, CBaseConstraint, "CSlideConstraint", 1, 0> {
 public:
  float LowerLimit = 0;
  float UpperLimit = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// How far a joint may move along each axis, and turn about it.
struct JointLimits {
  CVector3<float> LowerLinearLimit;
  CVector3<float> UpperLinearLimit;
  CVector3<float> LowerAngleLimit;
  CVector3<float> UpperAngleLimit;

 protected:
  void TransferLimits(Record& record);
  void DescribeLimits(CMemberVisitor& visitor);
};

// A joint that is free, limited or locked along (T) and about (R) each axis.
class CGenericConstraint : public Stored<CGenericConstraint, CBaseConstraint, "CGenericConstraint", 1, 1>,
                           public JointLimits {
 public:
  ERigidConstraintLimitType LimitTypeTX = ERigidConstraintLimitType::RCLT_LIMITED;
  ERigidConstraintLimitType LimitTypeTY = ERigidConstraintLimitType::RCLT_LIMITED;
  ERigidConstraintLimitType LimitTypeTZ = ERigidConstraintLimitType::RCLT_LIMITED;
  ERigidConstraintLimitType LimitTypeRX = ERigidConstraintLimitType::RCLT_LIMITED;
  ERigidConstraintLimitType LimitTypeRY = ERigidConstraintLimitType::RCLT_LIMITED;
  ERigidConstraintLimitType LimitTypeRZ = ERigidConstraintLimitType::RCLT_LIMITED;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// A joint that swings within a cone and twists about its axis, like a shoulder.
class CConeTwistConstraint
    : public Stored<CConeTwistConstraint, CBaseConstraint, "CConeTwistConstraint", 1, 0> {
 public:
  float ConeRadiusX = 0;
  float ConeRadiusY = 0;
  float TwistAngle = 0;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// A joint that is pulled back to where it rests.
class CSpringConstraint : public Stored<CSpringConstraint, CBaseConstraint, "CSpringConstraint", 1, 0>,
                          public JointLimits {
 public:
  float Stiffness = 100;
  float Damping = 1;
  std::array<bool, 6> AxisState{};  // along X, Y and Z, then about them
  std::array<float, 6> RestPoint{};

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// A rope between the two bodies.
class CRopeConstraint : public Stored<CRopeConstraint, CBaseConstraint, "CRopeConstraint", 1, 1> {
 public:
  int32_t Segment = 10;
  float Mass = 0.1f;
  CVector3<float> Color;
  float Stiffness = 1;
  float Damping = 0;
  int32_t Iteration = 4;
  bool RigidSoftCollision = true;
  bool SoftSoftCollision = true;
  CBuffer<CVector3<float>> LineNodes;  // its present shape; not stored

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

 protected:
  size_t OwnSize() const override { return sizeof *this + LineNodes.size() * sizeof(CVector3<float>); }
};

}  // namespace QV
