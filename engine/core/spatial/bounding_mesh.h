#pragma once

#include "engine/core/animation/tamor.h"
#include "engine/core/buffer.h"
#include "engine/core/math/vector.h"

namespace QV {

class CSpatial;

// A simple hull of triangles that follows a spatial object. The hulls of an object form a chain.
class CBoundingMesh : public Stored<CBoundingMesh, CTamor, "CBoundingMesh", 2, 3> {
 public:
  CLink<CSpatial> Reference;  // whose world matrix places the hull
  CPointer<CBoundingMesh> NextMesh;
  uint32_t TriangleQuantity = 0;
  CBuffer<uint32_t> XYZTriIndex;  // three vertices for each triangle
  CBuffer<CVector3<float>> XYZ;
  CBuffer<CVector3<float>> WorldXYZ;
  CVector3<float> Color = RGB_WHITE;
  Unassigned<bool> IsHide = true;
  Unassigned<bool> Active = true;
  bool Freeze = false;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return Reference || CTamor::HasContent(); }

  Result SetVertexQuantity(size_t count);

  // Links another chain behind the last hull of this one. QV_E_INVALIDARG when they have hulls in common.
  Result AppendMesh(CBoundingMesh* mesh);

  // Moves the vertices to where the reference stands.
  Result ApplyControls(Time time) override;
  void ListDataControlled(DataCollector& collector) override;

 protected:
  Result ResolveOwnNames(NameFinder& finder) override;
  Result RemapReferences(const PointerMap& map) override;

 private:
  CBoundingMesh* FindLast();
};

}  // namespace QV
