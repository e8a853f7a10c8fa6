#include "engine/data/physics/physics_soft_data.h"

#include <algorithm>
#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/node.h"

namespace QV {
namespace {

struct SoftAttribute {
  const char16_t* label;
  float CPhysicsSoftDataBase::*member;
};

// In stored order.
constexpr SoftAttribute SOFT_ATTRIBUTES[] = {
    {u"LinearStiffness", &CPhysicsSoftDataBase::LinearStiffness},
    {u"AreaAngularStiffness", &CPhysicsSoftDataBase::AreaAngularStiffness},
    {u"VolumeStiffness", &CPhysicsSoftDataBase::VolumeStiffness},
    {u"Damping", &CPhysicsSoftDataBase::Damping},
    {u"Drag", &CPhysicsSoftDataBase::Drag},
    {u"Lift", &CPhysicsSoftDataBase::Lift},
    {u"Pressure", &CPhysicsSoftDataBase::Pressure},
    {u"VolumeConservationt", &CPhysicsSoftDataBase::VolumeConservation},
    {u"DynamicFriction", &CPhysicsSoftDataBase::DynamicFriction},
    {u"PoseMatching", &CPhysicsSoftDataBase::PoseMatching},
    {u"RigidContactsHardness", &CPhysicsSoftDataBase::RigidContactsHardness},
    {u"KineticContactsHardness", &CPhysicsSoftDataBase::KineticContactsHardness},
    {u"SoftContactsHardness", &CPhysicsSoftDataBase::SoftContactsHardness},
    {u"AnchorsHardness", &CPhysicsSoftDataBase::AnchorsHardness},
    {u"SoftRigidHardness", &CPhysicsSoftDataBase::SoftRigidHardness},
    {u"SoftKineticHardness", &CPhysicsSoftDataBase::SoftKineticHardness},
    {u"SoftSoftHardness", &CPhysicsSoftDataBase::SoftSoftHardness},
    {u"SoftRigidImpulseSplit", &CPhysicsSoftDataBase::SoftRigidImpulseSplit},
    {u"SoftKineticImpulseSplit", &CPhysicsSoftDataBase::SoftKineticImpulseSplit},
    {u"SoftSoftImpulseSplit", &CPhysicsSoftDataBase::SoftSoftImpulseSplit},
};

Result WrongClassAsInvalid(Result assigned) {
  return assigned == QV_E_BADFORMAT ? QV_E_INVALIDARG : assigned;
}

}  // namespace

void CPhysicsSoftDataBase::TransferFields(Record& record) {
  record.Link(TriMesh);
  record.Value(Mass);
  record.Value(BendingConstraints);
  record.Value(CollisionMargin);
  record.Value(SolverIterationsP);
  for (const SoftAttribute& attribute : SOFT_ATTRIBUTES) record.Value(this->*attribute.member);
  record.Value(EnableSoftVersusRigidCollision);
  record.Value(EnableSoftVersusSoftCollision);
  record.Value(EnableSoftSelfCollision);
  if (!record.Since(1, 1)) return;
  record.Value(MassFromFaces);
  record.Value(GenerateBendingConstraints);
  record.Value(SoftRigidCollisionType);
  record.Value(SoftSoftCollisionType);
  record.Value(GenerateClusters);
  record.Value(ClusterCount);
  record.Value(EnableRandomizeConstraints);
}

void CPhysicsSoftDataBase::ForEachPart(Parts& parts) {
  parts.Refer(TriMesh);
}

void CPhysicsSoftDataBase::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array softRigidNames{u"SRCT_SDF_RS", u"SRCT_CL_RS"};
  static constexpr std::array softSoftNames{u"SSCT_VF_SS", u"SSCT_CL_SS"};
  visitor.ObjectMember(u"TriMesh", TriMesh);
  visitor.Member(u"Mass", &Mass);
  visitor.Member(u"BendingConstraints", &BendingConstraints);
  visitor.Member(u"CollisionMargin", &CollisionMargin);
  visitor.Member(u"SolverIterationsP", &SolverIterationsP);
  visitor.Open(u"Attribute");
  for (const auto& [label, member] : SOFT_ATTRIBUTES) visitor.Member(label, &(this->*member));
  visitor.Close();
  visitor.Member(u"EnableSoftVersusRigidCollision", &EnableSoftVersusRigidCollision);
  visitor.Member(u"EnableSoftVersusSoftCollision", &EnableSoftVersusSoftCollision);
  visitor.Member(u"EnableSoftSelfCollision", &EnableSoftSelfCollision);
  visitor.Member(u"MassFromFaces", &MassFromFaces);
  visitor.Member(u"GenerateBendingConstraints", &GenerateBendingConstraints);
  visitor.Member(u"GenerateClusters", &GenerateClusters);
  visitor.Member(u"ClusterCount", &ClusterCount);
  visitor.Member(u"EnableRandomizeConstraints", &EnableRandomizeConstraints);
  visitor.EnumMember(u"SoftRigidCollisionType", SoftRigidCollisionType, softRigidNames);
  visitor.EnumMember(u"SoftSoftCollisionType", SoftSoftCollisionType, softSoftNames);
}

Result CPhysicsSoftDataBase::AssignTo(CBase* target, ReleaseList& released) {
  return WrongClassAsInvalid(Stored::AssignTo(target, released));
}

Result CPhysicsSoftDataBase::ResolveOwnNames(NameFinder& finder) {
  finder.FindAgain(TriMesh);
  return QV_S_OK;
}

void CPhysicsPartialSoftData::TransferFields(Record& record) {
  record.Text(SoftName);
  record.Array(SoftXyzId);
  record.Array(SoftXyzTriId);
  record.Text(FixedName);
  record.Array(FixedXyzId);
}

void CPhysicsPartialSoftData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CPhysicsPartialSoftData Member");
  visitor.TextMember(u"SoftName", SoftName);
  visitor.TextMember(u"FixedName", FixedName);
  DescribeValues(visitor, u"SoftXyzId", SoftXyzId);
  DescribeValues(visitor, u"SoftXyzTriId", SoftXyzTriId);
  DescribeValues(visitor, u"FixedXyzId", FixedXyzId);
  visitor.Close();
  CBase::DescribeMembers(visitor);  // the settings of the soft body aren't shown
}

Result CPhysicsPartialSoftData::AssignTo(CBase* target, ReleaseList& released) {
  return WrongClassAsInvalid(Stored::AssignTo(target, released));
}

void CPhysicsSoftData::TransferFields(Record& record) {
  record.List(FixedData, 81, [&record](FixedDataItem& item) {
    record.Value(item.Enable);
    record.Text(item.Name);
    record.Array(item.XyzId);
    record.Link(item.Anchor);
    record.Value(item.RelTransform);
  });
}

void CPhysicsSoftData::ForEachPart(Parts& parts) {
  CPhysicsSoftDataBase::ForEachPart(parts);
  for (FixedDataItem& item : FixedData) parts.Refer(item.Anchor);
}

void CPhysicsSoftData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Open(u"FixedData");
  for (FixedDataItem& item : FixedData) {
    visitor.TextMember(u"Name", item.Name);
    visitor.Open({});
    visitor.Member(u"Enable", &item.Enable);
    visitor.ObjectMember(u"Anchor", item.Anchor);
    visitor.Member(u"RelTransform", &item.RelTransform);
    DescribeValues(visitor, u"XyzId", item.XyzId);
    visitor.Close();
  }
  visitor.Close();
}

bool CPhysicsSoftData::HasContent() {
  const auto isAnchored = [](const FixedDataItem& item) { return static_cast<bool>(item.Anchor); };
  return std::ranges::any_of(FixedData, isAnchored) || CPhysicsSoftDataBase::HasContent();
}

Result CPhysicsSoftData::AssignTo(CBase* target, ReleaseList& released) {
  return WrongClassAsInvalid(Stored::AssignTo(target, released));
}

Result CPhysicsSoftData::ResolveOwnNames(NameFinder& finder) {
  for (FixedDataItem& item : FixedData) finder.FindAgain(item.Anchor, CNode::Info);
  return CPhysicsSoftDataBase::ResolveOwnNames(finder);
}

}  // namespace QV
