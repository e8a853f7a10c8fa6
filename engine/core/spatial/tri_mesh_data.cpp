#include "engine/core/spatial/tri_mesh_data.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <new>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

using PlatformMath::Float4;
using Axes = std::array<CVector3<float>, 3>;

bool AreUnitAxes(const Axes& axes) {
  const auto differ = [](float a, float b) { return std::abs(a - b) > 1e-5f; };
  for (size_t i = 0; i < axes.size(); ++i) {
    if (differ(axes[i].Dot(axes[i]), 1) || differ(axes[i].Dot(axes[(i + 1) % axes.size()]), 0)) return false;
  }
  return true;
}

// As long as twice its area.
[[gnu::always_inline]] inline CVector3<float> GetFaceNormal(std::span<const CVector3<float>> positions,
                                                            std::span<const uint32_t> corners) {
  const CVector3<float>& origin = positions[corners[0]];
  return (positions[corners[1]] - origin).Cross(positions[corners[2]] - origin);
}

}  // namespace

void ComputeNormals(std::span<const CVector3<float>> positions, std::span<const uint32_t> positionIndex,
                    std::span<const uint32_t> normalIndex, std::span<CVector3<float>> normals,
                    bool otherSide) {
  std::ranges::fill(normals, CVector3<float>::ZERO);
  const size_t triangles = std::min(positionIndex.size(), normalIndex.size()) / 3;
  for (size_t triangle = 0; triangle < triangles; ++triangle) {
    const auto corners = positionIndex.subspan(triangle * 3, 3);
    const auto targets = normalIndex.subspan(triangle * 3, 3);
    if (std::ranges::max(corners) >= positions.size() || std::ranges::max(targets) >= normals.size())
      continue;
    const CVector3<float> face = GetFaceNormal(positions, corners);
    for (const uint32_t target : targets) normals[target] += face;
  }
  const float side = otherSide ? -1 : 1;
  for (CVector3<float>& normal : normals) {
    if (const float length = normal.Length(); length != 0) normal *= side / length;
  }
}

bool IsMirror(const CMatrix4& matrix) {
  const CMatrix3 linear = Matrix4GetRotation3(matrix);
  return linear.Row(0).Dot(linear.Row(1).Cross(linear.Row(2))) < 0;
}

void TurnNormals(std::span<CVector3<float>> normals, const CMatrix4& matrix) {
  const CMatrix3 linear = Matrix4GetRotation3(matrix);
  const CVector3<float> x = linear.Row(0), y = linear.Row(1), z = linear.Row(2);
  Axes turned{y.Cross(z), z.Cross(x), x.Cross(y)};  // each stays normal to the other two
  const float longest = std::max({turned[0].Length(), turned[1].Length(), turned[2].Length()});
  if (longest == 0) return;
  const float share = (IsMirror(matrix) ? -1 : 1) / longest;  // outside stays outside in a mirror
  for (CVector3<float>& axis : turned) axis *= share;

  const auto toRow = [](const CVector3<float>& axis) { return Float4{axis.x, axis.y, axis.z, 0}; };
  const Float4 rows[]{toRow(turned[0]), toRow(turned[1]), toRow(turned[2])};
  for (CVector3<float>& normal : normals) {
    const Float4 sum = normal.x * rows[0] + normal.y * rows[1] + normal.z * rows[2];
    normal = {sum[0], sum[1], sum[2]};
  }
  if (AreUnitAxes(turned)) return;
  for (CVector3<float>& normal : normals) normal.Normalize();
}

void CTriMeshData::TransferFields(Record& record) {
  TransferTriangles(record);
}

void CTriMeshData::TransferTriangles(Record& record) {
  record.Value(TriangleQuantity);
  if (TriangleQuantity < 0) return record.Fail(QV_E_STREAM);
  const size_t triangles = static_cast<size_t>(TriangleQuantity);
  const bool fits = XYZTriIndex.empty() || XYZTriIndex.size() == triangles * 3;
  if (record.Writing() && triangles && !fits) return record.Fail(QV_E_INVALIDARG);  // the mesh would be lost
  for (CBuffer<uint32_t>* index : {&XYZTriIndex, &NormalTriIndex, &ColorTriIndex, &VertexTriIndex})
    record.OptionalElements(*index, triangles * 3);
  record.OptionalElements(TriangleMtlID, triangles);
  record.OptionalElements(Smooth, triangles);
  record.Links(UvwMaps);
  record.OptionalElements(TangentIndex, VertexXYZMap.size());
  record.Array(AttributeRanges);
}

void CTriMeshData::ForEachPart(Parts& parts) {
  CGeometryData::ForEachPart(parts);
  parts.Own(UvwMaps);
}

void CTriMeshData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"TriangleQuantity", &TriangleQuantity);
  visitor.Member(u"TriangleMtlID", &TriangleMtlID);
  visitor.Member(u"Smooth", &Smooth);
  visitor.Member(u"XYZTriIndex", &XYZTriIndex);
  visitor.Member(u"NormalTriIndex", &NormalTriIndex);
  visitor.Member(u"ColorTriIndex", &ColorTriIndex);
  visitor.Member(u"VertexTriIndex", &VertexTriIndex);
  visitor.Open(u"TangentIndex");
  for (uint32_t i = 0; i < TangentIndex.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"IndexA ", &TangentIndex[i].IndexA);
    visitor.Member(u"IndexB ", &TangentIndex[i].IndexB);
    visitor.Member(u"IndexC ", &TangentIndex[i].IndexC);
    visitor.Close();
  }
  visitor.Close();
  visitor.Open(u"AttributeRanges");
  for (uint32_t i = 0; i < AttributeRanges.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"ID", &AttributeRanges[i].ID);
    visitor.Member(u"FaceStart", &AttributeRanges[i].FaceStart);
    visitor.Member(u"FaceCount", &AttributeRanges[i].FaceCount);
    visitor.Close();
  }
  visitor.Close();
}

void CTriMeshData::ListDataControlled(DataCollector& collector) {
  CGeometryData::ListDataControlled(collector);
  collector.EnterAll(UvwMaps);
}

bool CTriMeshData::CompareContent(const CGeometryData* geometry) const {
  const auto* other = dynamic_cast<const CTriMeshData*>(geometry);
  const auto sameMap = [](const CUvwMap* a, const CUvwMap* b) {
    return a == b || (a && b && a->UVW == b->UVW);
  };
  return other && CGeometryData::CompareContent(other) && TriangleQuantity == other->TriangleQuantity &&
         ColorTriIndex.size() == other->ColorTriIndex.size() && Smooth.size() == other->Smooth.size() &&
         AttributeRanges.size() == other->AttributeRanges.size() && XYZTriIndex == other->XYZTriIndex &&
         NormalTriIndex == other->NormalTriIndex && VertexTriIndex == other->VertexTriIndex &&
         TangentIndex == other->TangentIndex &&
         std::ranges::equal(UvwMaps, other->UvwMaps, sameMap, &CPointer<CUvwMap>::Get,
                            &CPointer<CUvwMap>::Get);
}

void CTriMeshData::ClearTriangles() {
  TriangleQuantity = 0;
  for (CBuffer<uint32_t>* buffer :
       {&XYZTriIndex, &NormalTriIndex, &ColorTriIndex, &VertexTriIndex, &TriangleMtlID, &Smooth}) {
    buffer->Clear();
  }
  TangentIndex.Clear();
  UvwMaps.clear();
  Modified = true;
}

Result CTriMeshData::SetTriangleQuantity(size_t count) {
  if (count == 0 || count > INT32_MAX) return QV_E_INVALIDARG;
  ClearTriangles();
  TriangleQuantity = static_cast<int32_t>(count);
  Result result = QV_S_OK;
  if (!XYZ.empty()) result = XYZTriIndex.Set(count * 3);
  if (!Normal.empty() && result.Ok()) result = NormalTriIndex.Set(count * 3);
  if (!Color.empty() && result.Ok()) result = ColorTriIndex.Set(count * 3);
  return result;
}

Result CTriMeshData::AddUvwMap(CUvwMap* map) try {
  if (!map || Admit(map).Failed()) return QV_E_INVALIDARG;
  if (std::ranges::find(UvwMaps, map, &CPointer<CUvwMap>::Get) != UvwMaps.end()) return QV_S_FALSE;
  UvwMaps.push_back(map);
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CTriMeshData::SetUvwMap(size_t index, CUvwMap* map) {
  if (index >= UvwMaps.size()) return QV_E_OUTOFRANGE;
  if (!map) return QV_E_INVALIDARG;
  if (std::ranges::find(UvwMaps, map, &CPointer<CUvwMap>::Get) != UvwMaps.end()) return QV_S_FALSE;
  return SetPart(UvwMaps[index], map);
}

Result CTriMeshData::ComputeVertexNormals() {
  if (Normal.empty()) return QV_S_FALSE;
  ComputeNormals(XYZ, XYZTriIndex, NormalTriIndex, Normal);
  return QV_S_OK;
}

bool CTriMeshData::HasNormalsBehind() const {
  constexpr size_t most = 32, stride = 2654435761;  // a prime: a pattern of triangles doesn't mislead it
  const size_t triangles = std::min(XYZTriIndex.size(), NormalTriIndex.size()) / 3;
  const size_t looks = std::min(triangles, most);
  float along = 0, all = 0;
  for (size_t look = 0; look < looks; ++look) {
    const size_t triangle = triangles > most ? look * stride % triangles : look;
    const auto corners = std::span(XYZTriIndex).subspan(triangle * 3, 3);
    const auto targets = std::span(NormalTriIndex).subspan(triangle * 3, 3);
    if (std::ranges::max(corners) >= XYZ.size() || std::ranges::max(targets) >= Normal.size()) continue;
    const CVector3<float> face = GetFaceNormal(XYZ, corners);
    const CVector3<float> normal = Normal[targets[0]] + Normal[targets[1]] + Normal[targets[2]];
    along += face.Dot(normal);
    all += face.Length() * normal.Length();
  }
  return along < -all / 2;  // normals that follow no face stand on neither side
}

// A vertex that no triangle has gets the last one, as ever.
Result CTriMeshData::BuildTangentIndex(size_t vertices, CProgress* progress) {
  if (const Result result = TangentIndex.Set(vertices); result.Failed()) return result;
  const size_t triangles = VertexTriIndex.size() / 3;
  if (triangles == 0) return QV_S_OK;
  const auto triangle = [this](size_t index) {
    const uint32_t* corner = &VertexTriIndex[index * 3];
    return TangentTriangle{corner[0], corner[1], corner[2]};
  };
  std::ranges::fill(TangentIndex, triangle(triangles - 1));
  for (size_t corner = triangles * 3; corner-- > 0;) {
    if (const uint32_t vertex = VertexTriIndex[corner]; vertex < vertices)
      TangentIndex[vertex] = triangle(corner / 3);
  }
  if (progress) progress->Step(1);
  return QV_S_OK;
}

}  // namespace QV
