#include "engine/data/physics/constraints.h"

#include <initializer_list>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Version 1.00 had one type for all axes.
void TransferLimitTypes(Record& record, ERigidConstraintLimitType& first,
                        std::initializer_list<ERigidConstraintLimitType*> others) {
  record.Value(first);
  for (ERigidConstraintLimitType* type : others) {
    if (record.Since(1, 1)) record.Value(*type);
    else *type = first;
  }
}

}  // namespace

void CPointPointConstraint::TransferFields(Record& record) {
  TransferLimitTypes(record, LimitTypeX, {&LimitTypeY, &LimitTypeZ});
  record.Value(LowerAngleLimit);
  record.Value(UpperAngleLimit);
}

void CPointPointConstraint::DescribeFields(CMemberVisitor& visitor) {
  visitor.EnumMember(u"Limit Type X", LimitTypeX, LIMIT_TYPE_NAMES);
  visitor.EnumMember(u"Limit Type Y", LimitTypeY, LIMIT_TYPE_NAMES);
  visitor.EnumMember(u"Limit Type Z", LimitTypeZ, LIMIT_TYPE_NAMES);
  visitor.Member(u"Lower Angle Limit", &LowerAngleLimit);
  visitor.Member(u"Upper Angle Limit", &UpperAngleLimit);
}

void CHingeConstraint::TransferFields(Record& record) {
  record.Value(LimitType);
  record.Value(LimitAxisType);
  record.Value(LowerAngleLimit);
  record.Value(UpperAngleLimit);
}

void CHingeConstraint::DescribeFields(CMemberVisitor& visitor) {
  visitor.EnumMember(u"Limit Type", LimitType, LIMIT_TYPE_NAMES);
  visitor.EnumMember(u"Limit Axis Type", LimitAxisType, PHYSICS_AXIS_NAMES);
  visitor.Member(u"Lower Angle Limit", &LowerAngleLimit);
  visitor.Member(u"Upper Angle Limit", &UpperAngleLimit);
}

void CSlideConstraint::TransferFields(Record& record) {
  record.Value(LowerLimit);
  record.Value(UpperLimit);
}

void CSlideConstraint::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Lower Limit", &LowerLimit);
  visitor.Member(u"Upper Limit", &UpperLimit);
}

void JointLimits::TransferLimits(Record& record) {
  record.Value(LowerLinearLimit);
  record.Value(UpperLinearLimit);
  record.Value(LowerAngleLimit);
  record.Value(UpperAngleLimit);
}

void JointLimits::DescribeLimits(CMemberVisitor& visitor) {
  visitor.Member(u"Lower linear Limit", &LowerLinearLimit);
  visitor.Member(u"Upper linear Limit", &UpperLinearLimit);
  visitor.Member(u"Lower Angle Limit", &LowerAngleLimit);
  visitor.Member(u"Upper Angle Limit", &UpperAngleLimit);
}

void CGenericConstraint::TransferFields(Record& record) {
  TransferLimitTypes(record, LimitTypeTX,
                     {&LimitTypeTY, &LimitTypeTZ, &LimitTypeRX, &LimitTypeRY, &LimitTypeRZ});
  TransferLimits(record);
}

void CGenericConstraint::DescribeFields(CMemberVisitor& visitor) {
  visitor.EnumMember(u"Limit Type TX", LimitTypeTX, LIMIT_TYPE_NAMES);
  visitor.EnumMember(u"Limit Type TY", LimitTypeTY, LIMIT_TYPE_NAMES);
  visitor.EnumMember(u"Limit Type TZ", LimitTypeTZ, LIMIT_TYPE_NAMES);
  visitor.EnumMember(u"Limit Type RX", LimitTypeRX, LIMIT_TYPE_NAMES);
  visitor.EnumMember(u"Limit Type RY", LimitTypeRY, LIMIT_TYPE_NAMES);
  visitor.EnumMember(u"Limit Type RZ", LimitTypeRZ, LIMIT_TYPE_NAMES);
  DescribeLimits(visitor);
}

void CConeTwistConstraint::TransferFields(Record& record) {
  record.Value(ConeRadiusX);
  record.Value(ConeRadiusY);
  record.Value(TwistAngle);
}

void CConeTwistConstraint::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Cone Radius X", &ConeRadiusX);
  visitor.Member(u"Cone Radius Y", &ConeRadiusY);
  visitor.Member(u"Twist Angle", &TwistAngle);
}

void CSpringConstraint::TransferFields(Record& record) {
  record.Value(Stiffness);
  record.Value(Damping);
  for (bool& state : AxisState) record.Value(state);
  record.Value(RestPoint);
  TransferLimits(record);
}

void CSpringConstraint::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array stateLabels{u"X  State",     u"Y  State",     u"Z  State",
                                          u"X-Axis State", u"Y-Axis State", u"Z-Axis State"};
  static constexpr std::array restLabels{u"X Rest Point",      u"Y Rest Point",      u"Z Rest Point",
                                         u"X-Axis Rest Point", u"Y-Axis Rest Point", u"Z-Axis Rest Point"};
  visitor.Member(u"Stiffness", &Stiffness);
  visitor.Member(u"Damping", &Damping);
  for (size_t axis = 0; axis < AxisState.size(); ++axis) visitor.Member(stateLabels[axis], &AxisState[axis]);
  for (size_t axis = 0; axis < RestPoint.size(); ++axis) visitor.Member(restLabels[axis], &RestPoint[axis]);
  DescribeLimits(visitor);
}

void CRopeConstraint::TransferFields(Record& record) {
  record.Value(Segment);
  record.Value(Mass);
  record.Value(Color);
  record.Value(Stiffness);
  record.Value(Damping);
  record.Value(Iteration);
  if (!record.Since(1, 1)) record.Value(Active);
  record.Value(RigidSoftCollision);
  record.Value(SoftSoftCollision);
}

void CRopeConstraint::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u" Segment ", &Segment);
  visitor.Member(u"Mass", &Mass);
  visitor.ColorMember(u"Color", Color);
  visitor.Member(u"Stiffness", &Stiffness);
  visitor.Member(u"Damping", &Damping);
  visitor.Member(u" Iteration ", &Iteration);
  visitor.Member(u"RigidSoftCollision", &RigidSoftCollision);
  visitor.Member(u"SoftSoftCollision", &SoftSoftCollision);
  visitor.Member(u"Line Nodes", &LineNodes);
}

}  // namespace QV
