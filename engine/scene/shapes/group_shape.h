#pragma once

#include <vector>

#include "engine/core/spatial/node.h"
#include "engine/scene/shapes/shape.h"
#include "engine/scene/shapes/shape_instance.h"

namespace QV {

// The node through which vector graphics enter a scene: shapes, and instances that place them.
class CGroupShape : public Stored<CGroupShape, CNode, "CGroupShape", 1, 2> {
 public:
  int32_t GroupID = 0;
  int32_t LayerMaskOwner = 0;
  uint32_t Layer = 0;
  std::vector<CPointer<CShape>> Shapes;
  std::vector<CPointer<CShapeInstance>> ShapeInstances;  // each has this group as its parent
  bool ShowContour = false;
  Unassigned<uint32_t> RtLayer = 0;  // the layer now: controls may change it until the next evaluation

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;
  Result AssignTo(CBase* target, ReleaseList& released) override;  // which becomes the instances' parent

  Result AddShapeInstance(CShapeInstance* instance);  // QV_E_INVALIDARG for one that has a parent
  Result SetRefPtrAt(size_t index, CShape* shape);    // in place of the shape that is there
  CShape* GetRefPtrAt(size_t index) const { return index < Shapes.size() ? Shapes[index].Get() : nullptr; }

  void ShareWith(const CSpatial& original) override {
    Shapes = static_cast<const CGroupShape&>(original).Shapes;
  }
  Result CollectObjects(std::vector<CSpatial*>& objects) override;
  void ListDataControlled(DataCollector& collector) override;

  Result UpdateControls(Time time) override;
  Result ApplyControls(Time time) override;
  Result BuildInstanceEdges(size_t index);  // copies the shape's edges

  Result ComputeBoundingBox() override;  // of the instances too
  Result CollectChildBounds(CBound& bound, bool skipHidden) override;
  Result ComputeBoundInFrame(const CMatrix4& frame, CBound& bound);  // of the instances; none: no change

 private:
  Result UpdateShapeBounds();
  const CShape* GetShownShape(const CShapeInstance* instance) const;  // null when there is nothing to show
};

}  // namespace QV
