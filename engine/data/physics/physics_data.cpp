#include "engine/data/physics/physics_data.h"

#include <span>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CPhysicsData::TransferFields(Record& record) {
  record.Value(Active);
  record.Value(ObjectType);
  record.Value(RigidMass);
  record.Value(RigidType);
  record.Value(ShapeType);
  record.Value(ShapeAxisType);
  record.Value(Friction);
  record.Value(Elasticity);
  record.Value(LinearDamping);
  record.Value(AngularDamping);
  record.Value(Frozen);
  record.Link(ConstraintTarget);
  record.Value(RigidConstraintType);
  if (record.Since(1, 1)) {
    record.Value(ConstraintCollision);
    record.Value(ConstraintBreakingThreshold);
  }
  if (record.Since(1, 2)) {
    record.Value(ExtraFloat1);
    record.Value(ExtraInt1);
  }
  TransferJoints(record);
  record.Value(ExtraFloat2);
  record.Value(ExtraFloat3);
  record.Value(ExtraVector);
  record.Value(ExtraFlag);
  if (record.Since(1, 2)) {
    record.Value(ExtraValue1);
    record.Value(ExtraValue2);
    record.Value(ExtraValue3);
    TransferSpring(record);
  }
  record.Links(AttachedObjects);
}

void CPhysicsData::TransferJoints(Record& record) {
  if (record.Since(1, 2)) record.Value(PointPointLimitType);
  record.Value(PointPointLowerAngleLimit);
  record.Value(PointPointUpperAngleLimit);
  if (record.Since(1, 2)) record.Value(HingeLimitType);
  record.Value(HingeLimitAxisType);
  record.Value(HingeLowerAngleLimit);
  record.Value(HingeUpperAngleLimit);
  record.Value(SlideLowerLimit);
  record.Value(SlideUpperLimit);
  if (record.Since(1, 2)) record.Value(GenericLimitType);
  record.Value(GenericLowerLinearLimit);
  record.Value(GenericUpperLinearLimit);
  record.Value(GenericLowerAngleLimit);
  record.Value(GenericUpperAngleLimit);
}

void CPhysicsData::TransferSpring(Record& record) {
  record.Value(SpringStiffness);
  record.Value(SpringDamping);
  for (bool& state : SpringAxisState) record.Value(state);
  record.Value(SpringRestPoint);
  record.Value(SpringLowerLinearLimit);
  record.Value(SpringUpperLinearLimit);
  record.Value(SpringLowerAngleLimit);
  record.Value(SpringUpperAngleLimit);
}

void CPhysicsData::ForEachPart(Parts& parts) {
  CCustomData::ForEachPart(parts);
  parts.Refer(ConstraintTarget);
  parts.Own(AttachedObjects, Parts::SharedByCopy | Parts::Unresolved);
}

void CPhysicsData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Active", &Active);
  visitor.EnumMember(u"ObjectType", ObjectType, PHYSICS_OBJECT_NAMES);
  visitor.Member(u"RigidMass", &RigidMass);
  visitor.EnumMember(u"RigidType", RigidType, std::span(RIGID_STATE_NAMES).first(3));  // Frozen has a flag
  visitor.EnumMember(u"ShapeType", ShapeType, PHYSICS_SHAPE_NAMES);
  visitor.EnumMember(u"ShapeAxisType", ShapeAxisType, PHYSICS_AXIS_NAMES);
  visitor.Member(u"Friction", &Friction);
  visitor.Member(u"Elasticity", &Elasticity);
  visitor.Member(u"LinearDamping", &LinearDamping);
  visitor.Member(u"AngularDamping", &AngularDamping);
  visitor.Member(u"Frozen", &Frozen);
  visitor.ObjectMember(u"ConstraintTarget", ConstraintTarget);
  visitor.EnumMember(u"RigidConstraintType", RigidConstraintType, CONSTRAINT_TYPE_NAMES);
  visitor.Member(u"ConstraintCollision", &ConstraintCollision);
  visitor.Member(u"ConstraintBreakingThreshold", &ConstraintBreakingThreshold);
}

}  // namespace QV
