#pragma once

#include "engine/core/spatial/tri_mesh.h"

namespace QV {

// A triangle mesh that has a place among the layers of a 2D composition.
class CGroupTriMesh : public Stored<CGroupTriMesh, CTriMesh, "CGroupTriMesh", 1, 4> {
 public:
  int32_t GroupID = 0;
  uint32_t Layer = 0;
  uint32_t ClipDepth = 0;
  bool FacingCamera = false;
  int32_t LayerMaskOwner = 0;
  bool ShowContour = false;
  Unassigned<uint32_t> RtLayer = 0;  // the layer now: controls may change it until the next evaluation

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  void ShareWith(const CSpatial& original) override;  // its geometry
  Result ApplyControls(Time time) override;
};

}  // namespace QV
