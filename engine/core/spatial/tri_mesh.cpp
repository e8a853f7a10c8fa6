#include "engine/core/spatial/tri_mesh.h"

#include <algorithm>
#include <new>

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

Result Restore(CGeometry::WorldVertices& vertices, const CBuffer<CVector3<float>>& stored) {
  if (!stored.empty()) return vertices.Set(stored.size(), stored.data());
  vertices.Clear();
  return QV_S_OK;
}

}  // namespace

void CTriMesh::TransferFields(Record& record) {
  if (!record.Since(2, 5)) return record.UnknownLayout();
  if (record.StoredVersion(CGeometry::Info) > 201) return record.Links(MorphData);

  // Where the geometry has its vertices inside itself, so has the mesh its triangles.
  if (CTriMeshData* data = GetMeshData(0)) return data->TransferTriangles(record);
  CTriMeshData().TransferTriangles(record);
}

void CTriMesh::ForEachPart(Parts& parts) {
  CGeometry::ForEachPart(parts);
  parts.Own(MorphData);
}

CTriMeshData* CTriMesh::GetMeshData(size_t index) const {
  return index < GeometryDataList.size() ? dynamic_cast<CTriMeshData*>(GeometryDataList[index].Get())
                                         : nullptr;
}

Result CTriMesh::RestoreVertices() {
  const CGeometryData* data = GeometryDataList.empty() ? nullptr : GeometryDataList[GetShownLevel()].Get();
  IsMirrored = IsMirror(WorldMatrix);
  WorldXYZUpdated = NormalUpdated = !data;  // without a level they are as the host has left them
  if (!data) return QV_S_FALSE;
  const Result result = Restore(WorldXYZ, data->XYZ);
  return result.Failed() ? result : Restore(WorldNormal, data->Normal);
}

void CTriMesh::ForgetControls() {
  if (GeometryDataList.empty()) return;
  for (WorldVertices* vertices : {&WorldXYZ, &WorldNormal}) {
    if (!vertices->IsDeferred()) vertices->Defer(vertices->size());
  }
  WorldXYZUpdated = NormalUpdated = false;
  ReCaculateNormal = true;
}

Result CTriMesh::ApplyControls(Time time) try {
  ReCaculateNormal = false;
  if (const Result result = RestoreVertices(); result.Failed()) return result;
  if (const Result result = CGeometry::ApplyControls(time); result.Failed()) return result;
  MoveToWorld();
  UpdateNormals();
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CTriMesh::UpdateNormals() {
  if (WorldNormal.empty() || NormalUpdated) return;
  const CTriMeshData* data = GetMeshData(GetShownLevel());
  if (data && ReCaculateNormal) {
    MoveToWorld();
    ComputeNormals(WorldXYZ, data->XYZTriIndex, data->NormalTriIndex, WorldNormal,
                   data->HasNormalsBehind() != IsMirrored);
    ReCaculateNormal = false;
  } else {
    TurnNormals(WorldNormal, WorldMatrix);
  }
  NormalUpdated = true;
}

}  // namespace QV
