#include "engine/data/physics/base_constraint.h"

#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/node.h"

namespace QV {

void CBaseConstraint::TransferFields(Record& record) {
  record.Link(ConstraintTarget);
  record.Value(ConstraintType);
  record.Value(ConstraintCollision);
  record.Value(BreakingThreshold);
}

void CBaseConstraint::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Refer(ConstraintTarget, Parts::Saved);
}

void CBaseConstraint::DescribeFields(CMemberVisitor& visitor) {
  visitor.EnumMember(u"Constraint Type", ConstraintType, CONSTRAINT_TYPE_NAMES);
  visitor.ObjectMember(u"Constraint Target", ConstraintTarget);
  visitor.Member(u"Constraint Collisiion", &ConstraintCollision);
  visitor.Member(u"Breaking Threshold", &BreakingThreshold);
}

Result CBaseConstraint::ResolveOwnNames(NameFinder& finder) {
  finder.FindAgain(ConstraintTarget, CNode::Info);
  return CSpatial::ResolveOwnNames(finder);
}

}  // namespace QV
