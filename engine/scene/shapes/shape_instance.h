#pragma once

#include <vector>

#include "engine/core/spatial/spatial.h"
#include "engine/scene/shapes/edge.h"

namespace QV {

// Places one shape of its parent, a CGroupShape, in the scene.
class CShapeInstance : public Stored<CShapeInstance, CSpatial, "CShapeInstance", 1, 0> {
 public:
  uint32_t ShapeID = 0;  // the shape's place in the group's list
  uint32_t Depth = 0;    // of drawing; CSpatial::Depth is that of updates
  uint32_t ClipDepth = 0;
  // Copies of the shape's, which controls may deform. Empty while neither the group nor any instance of it
  // has a data control: the shape's own edges are to be drawn then.
  Personal<std::vector<CPointer<CEdge>>> InstanceEdges;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override { return QV_S_OK; }  // the group does it
  Result GetDataUpdateDepth(Time time, DepthCounter& depth) override;

 protected:
  void ForgetControls() override;
};

}  // namespace QV
