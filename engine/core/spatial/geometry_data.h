#pragma once

#include "engine/core/animation/tamor.h"
#include "engine/core/buffer.h"
#include "engine/core/math/bound.h"

namespace QV {

// The vertices of a geometry at one level of detail: positions, normals and colours in arrays of their own,
// and maps that say which of each a rendered vertex has.
class CGeometryData : public Stored<CGeometryData, CTamor, "CGeometryData", 1, 0> {
 public:
  CBuffer<CVector3<float>> XYZ;
  CBuffer<CVector3<float>> Normal;
  CBuffer<CVector3<float>> Color;
  CBuffer<uint32_t> XYZMtlID;      // the material of each position, if any
  CBuffer<uint32_t> VertexXYZMap;  // one entry for each rendered vertex
  CBuffer<uint32_t> VertexNormalMap;
  CBuffer<uint32_t> VertexColorMap;
  CBound Bound;  // of the positions; empty until UpdateBound

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  // The vertices alone, as old geometries store them inside themselves.
  void TransferVertices(Record& record);

  void UpdateBound() { Bound.SetFromPoints(XYZ); }
  Result ResetXYZMtlID() { return XYZMtlID.Set(XYZ.size()); }

  // Whether the shapes are the same; colours and materials may differ.
  virtual bool CompareContent(const CGeometryData* other) const;
};

}  // namespace QV
