#pragma once

#include "engine/core/animation/tamor.h"
#include "engine/core/buffer.h"
#include "engine/core/math/vector.h"

namespace QV {

// Which texture coordinates the corners of triangles and the rendered vertices have.
class CUvwMapData : public Stored<CUvwMapData, CTamor, "CUvwMapData", 1, 1> {
 public:
  CBuffer<uint32_t> VertexUVWMap;  // for each rendered vertex
  CBuffer<uint32_t> UVWTriIndex;   // three for each triangle

  Result SetUVWTriangleCount(size_t count) { return UVWTriIndex.Set(count * 3); }
  Result ResizeVertexUVWMap(size_t count) { return VertexUVWMap.Set(count); }

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

// One channel of texture coordinates.
class CUvwMap : public Stored<CUvwMap, CTamor, "CUvwMap", 2, 1> {
 public:
  Unassigned<CPointer<CUvwMapData>> UvwMapData;
  CBuffer<CVector3<float>> UVW;
  OwnValue<CBuffer<CVector3<float>>> OwnUVW;  // which a save stores while controls show others

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

 protected:
  void ForgetControls() override { OwnUVW.Restore(UVW); }

 private:
  void TransferInline(Record& record);
  CBuffer<CVector3<float>>& StoredUVW(const Record& record);
};

}  // namespace QV
