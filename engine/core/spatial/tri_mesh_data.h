#pragma once

#include <span>
#include <vector>

#include "engine/core/spatial/geometry_data.h"
#include "engine/core/spatial/uvw_map.h"

namespace QV {

// Gives each normal the sum of the faces that have it, larger faces counting more, at length 1, or on their
// other side. There are three indices for each triangle; triangles that lead outside the arrays are left out.
void ComputeNormals(std::span<const CVector3<float>> positions, std::span<const uint32_t> positionIndex,
                    std::span<const uint32_t> normalIndex, std::span<CVector3<float>> normals,
                    bool otherSide = false);

bool IsMirror(const CMatrix4& matrix);

// Keeps normals upright on their faces while a matrix turns, scales and mirrors those.
void TurnNormals(std::span<CVector3<float>> normals, const CMatrix4& matrix);

// The triangles over a geometry's vertices: three indices each into every array of attributes.
class CTriMeshData : public Stored<CTriMeshData, CGeometryData, "CTriMeshData", 1, 0> {
 public:
  struct TangentTriangle {
    uint32_t IndexA, IndexB, IndexC;
  };
  struct AttributeRange {
    int32_t ID, FaceStart, FaceCount;
  };

  int32_t TriangleQuantity = 0;
  CBuffer<uint32_t> TriangleMtlID;
  CBuffer<uint32_t> Smooth;  // bits of smoothing groups
  CBuffer<uint32_t> XYZTriIndex;
  CBuffer<uint32_t> NormalTriIndex;
  CBuffer<uint32_t> ColorTriIndex;
  CBuffer<uint32_t> VertexTriIndex;
  std::vector<CPointer<CUvwMap>> UvwMaps;
  std::vector<AttributeRange> AttributeRanges;
  CBuffer<TangentTriangle> TangentIndex;  // for each rendered vertex a triangle that has it

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  void ListDataControlled(DataCollector& collector) override;
  bool CompareContent(const CGeometryData* other) const override;

  // The triangles alone, as old meshes store them inside themselves.
  void TransferTriangles(Record& record);

  void ClearTriangles();
  // In place of the old triangles and their UVW maps. Of XYZ, Normal and Color, those that have vertices by
  // then get a list of indices, for the caller to fill.
  Result SetTriangleQuantity(size_t count);
  Result AddUvwMap(CUvwMap* map);
  Result SetUvwMap(size_t index, CUvwMap* map);

  // Into Normal, which has its size already: QV_S_FALSE while it is empty.
  Result ComputeVertexNormals();

  // Whether the normals stand on the other side of the faces than ComputeNormals puts them, as in a mesh that
  // was mirrored, or in a sky that is seen from inside. A few triangles all over the mesh tell.
  bool HasNormalsBehind() const;

  Result BuildTangentIndex(size_t vertices, CProgress* progress = nullptr);
};

}  // namespace QV
