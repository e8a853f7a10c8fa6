#include "engine/data/physics/physics_ragdoll_data.h"

#include <array>
#include <span>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CPhysicsRagdollData::BoneRow::DescribeMembers(CMemberVisitor& visitor) {
  static constexpr std::array jointNames{u"RCT_None",   u"RCT_PointPoint", u"RCT_Hinge",
                                         u"RCT_Slider", u"RCT_Generic",    u"RCT_Rope"};
  visitor.Member(u"BoneName", &BoneName);
  visitor.Member(u"EndBoneName", &EndBoneName);
  visitor.Member(u"ConstraintBoneName", &ConstraintBoneName);
  visitor.EnumMember(u"ShapeType", ShapeType, PHYSICS_SHAPE_NAMES);
  visitor.EnumMember(u"Axis", Axis, std::span(PHYSICS_AXIS_NAMES).first(6));
  visitor.Member(u"Length", &Length);
  visitor.Member(u"Size1", &Size1);
  visitor.Member(u"Size2", &Size2);
  visitor.Member(u"LocalOffset", &LocalOffset);
  visitor.EnumMember(u"RigidConstraintType", RigidConstraintType, jointNames);
  visitor.Member(u"LowerAngLimit", &LowerAngLimit);
  visitor.Member(u"UpperAngLimit", &UpperAngLimit);
}

void CPhysicsRagdollData::TransferFields(Record& record) {
  record.Value(ActiveRagdoll);
  record.List(BoneTable, 40, [&record](BoneRow& row) {
    record.Text(row.BoneName);
    record.Text(row.EndBoneName);
    record.Value(row.ShapeType);
    record.Value(row.Axis);
    record.Value(row.Length);
    record.Value(row.Size1);
    record.Value(row.Size2);
    record.Value(row.LocalOffset);
  });
}

void CPhysicsRagdollData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"ActiveRagdoll", &ActiveRagdoll);
  DescribeKeys(visitor, u"BoneTable", BoneTable);
}

}  // namespace QV
