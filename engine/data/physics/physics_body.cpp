#include "engine/data/physics/physics_body.h"

#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/tri_mesh.h"

namespace QV {
namespace {

// A mesh goes through all its vertices and triangles for each body that evaluates it.
size_t CountMeshValues(const CTamor* object) {
  const auto* mesh = dynamic_cast<const CTriMesh*>(object);
  if (!mesh || mesh->GeometryDataList.empty() || !mesh->GeometryDataList[0]) return 0;
  const CGeometryData& data = *mesh->GeometryDataList[0];
  const CTriMeshData* triangles = mesh->GetMeshData(0);
  return data.XYZ.size() + data.Normal.size() + (triangles ? triangles->XYZTriIndex.size() : 0);
}

}  // namespace

void CPhysicsBody::TransferFields(Record& record) {
  record.Value(BodyActive);
  record.Value(ObjectType);
  record.Value(RigidMass);
  record.Value(RigidState);
  record.Value(RigidShapeType);
  record.Value(RigidShapeAxisType);
  record.Value(RigidFriction);
  record.Value(RigidElasticity);
  record.Value(RigidLinearDamping);
  record.Value(RigidAngularDamping);
  if (record.Since(1, 2)) record.Value(RigidMargin);
  if (!record.Since(1, 1)) record.SkipBytes(1 + 4);
  record.Links(EvaluatedObjects);
  if (!record.Since(1, 1)) record.SkipBytes(4 + 4);
  record.Links(AttachedObjects);
}

void CPhysicsBody::ForEachPart(Parts& parts) {
  CControl::ForEachPart(parts);
  parts.Own(EvaluatedObjects, Parts::SharedByCopy | Parts::Evaluated);
  parts.Own(AttachedObjects, Parts::SharedByCopy);
  for (const CTamor* object : EvaluatedObjects) CountValues(parts, CountMeshValues(object));
}

void CPhysicsBody::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Active", &BodyActive);
  visitor.EnumMember(u"Object Type", ObjectType, PHYSICS_OBJECT_NAMES);
  if (ObjectType == EPhysicsObjectType::OT_Rigid) {
    visitor.EnumMember(u"Rigid State", RigidState, RIGID_STATE_NAMES);
    visitor.EnumMember(u"Rigid Shape Type", RigidShapeType, PHYSICS_SHAPE_NAMES);
    visitor.EnumMember(u"Rigid Shape Axis Type", RigidShapeAxisType, PHYSICS_AXIS_NAMES);
    visitor.Member(u"Rigid Margin", &RigidMargin);
    visitor.Member(u"Rigid Mass", &RigidMass);
    visitor.Member(u"Rigid Friction", &RigidFriction);
    visitor.Member(u"Rigid Elasticity", &RigidElasticity);
    visitor.Member(u"Rigid Linear Damping", &RigidLinearDamping);
    visitor.Member(u"Rigid Angular Damping", &RigidAngularDamping);
  }
}

bool CPhysicsBody::HasContent() {
  return !EvaluatedObjects.empty() || !AttachedObjects.empty() || CControl::HasContent();
}

Result CPhysicsBody::ApplyControls(Time time) {
  static_cast<void>(ApplySubControls(time));
  for (CTamor* object : EvaluatedObjects) {
    if (object) static_cast<void>(object->ApplyControls(time));
  }
  return QV_S_OK;
}

}  // namespace QV
