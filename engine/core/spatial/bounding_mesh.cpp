#include "engine/core/spatial/bounding_mesh.h"

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/spatial.h"

namespace QV {

void CBoundingMesh::TransferFields(Record& record) {
  record.Link(Reference, record.Since(2, 2));
  record.Link(NextMesh, record.Since(2, 2));
  if (!record.Reading()) TriangleQuantity = static_cast<uint32_t>(XYZTriIndex.size() / 3);
  record.Value(TriangleQuantity);
  if (TriangleQuantity) record.Elements(XYZTriIndex, size_t{TriangleQuantity} * 3);
  record.Array(XYZ);
  if (record.Reading() && WorldXYZ.size() != XYZ.size()) record.Check(WorldXYZ.Set(XYZ.size()));
  if (record.Since(2, 1)) record.Value(Active);
  if (record.Since(2, 3)) record.Value(Freeze);
}

void CBoundingMesh::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(NextMesh, Parts::Chained);
  parts.Refer(Reference);
}

void CBoundingMesh::DescribeFields(CMemberVisitor& visitor) {
  visitor.ObjectMember(u"Reference", Reference);
  visitor.Member(u"TriangleQuantity", &TriangleQuantity);
  visitor.ColorMember(u"Color", Color);
  visitor.Member(u"IsHide", &IsHide);
  visitor.Member(u"Active", &Active);
  visitor.Member(u"Freeze", &Freeze);
  visitor.Member(u"XYZTriIndex", &XYZTriIndex);
  visitor.Member(u"XYZ", &XYZ);
  visitor.Member(u"WorldXYZ", &WorldXYZ);
}

Result CBoundingMesh::SetVertexQuantity(size_t count) {
  if (count == 0) return QV_E_INVALIDARG;
  if (const Result result = XYZ.Set(count); result.Failed()) return result;
  return WorldXYZ.Set(count);
}

CBoundingMesh* CBoundingMesh::FindLast() {
  CBoundingMesh* last = this;
  while (last->NextMesh) last = last->NextMesh;
  return last;
}

Result CBoundingMesh::AppendMesh(CBoundingMesh* mesh) {
  CBoundingMesh* last = FindLast();
  if (!mesh || mesh->FindLast() == last || last->Admit(mesh).Failed()) return QV_E_INVALIDARG;
  last->NextMesh = mesh;
  Modified = true;
  return QV_S_OK;
}

Result CBoundingMesh::ApplyControls(Time time) {
  if (const Result result = CTamor::ApplyControls(time); result.Failed()) return result;
  if (const Result result = WorldXYZ.Set(XYZ.size(), XYZ.data()); result.Failed()) return result;
  if (!Reference || XYZ.empty()) return QV_S_OK;
  for (CVector3<float>& point : WorldXYZ) point = Vec3TransformCoord(point, Reference->WorldMatrix);
  return QV_S_OK;
}

void CBoundingMesh::ListDataControlled(DataCollector& collector) {
  collector.Add(*this);
  collector.Enter(NextMesh);
}

Result CBoundingMesh::ResolveOwnNames(NameFinder& finder) {
  if (!Reference) return QV_S_OK;
  CBase* found = finder.Find(*Reference, CSpatial::Info);
  if (!found) return QV_E_NOTFOUND;
  Reference = static_cast<CSpatial*>(found);
  return QV_S_OK;
}

Result CBoundingMesh::RemapReferences(const PointerMap& map) {
  if (Reference && !map.contains(Reference)) return QV_E_NOTFOUND;
  return CTamor::RemapReferences(map);
}

}  // namespace QV
