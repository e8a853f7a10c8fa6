#include "engine/scene/shapes/group_shape.h"

#include <new>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Around a shape and an instance's own edges. Those that aren't Modified lie where the shape's do.
CBound MakeBound(const CShape& shape, const CShapeInstance& instance) {
  CBound2D ownEdges;
  for (const CPointer<CEdge>& edge : instance.InstanceEdges) {
    if (edge && edge->Modified && edge->UpdateBound().Ok()) ownEdges.Merge(edge->Bound);
  }
  CBound bound = shape.Bound;
  bound.Merge(shape.Bound2DTo3D(ownEdges));
  return bound;
}

}  // namespace

void CGroupShape::TransferFields(Record& record) {
  record.Value(GroupID);
  record.Value(Layer);
  record.Links(Shapes);
  record.Links(ShapeInstances);
  if (record.Since(1, 1)) record.MaskValue(LayerMaskOwner, 1, 2);
  if (record.Since(1, 1)) record.Value(ShowContour);
  if (record.Reading()) RtLayer = Layer;
}

void CGroupShape::ForEachPart(Parts& parts) {
  CNode::ForEachPart(parts);
  parts.Own(Shapes);
  parts.Own(ShapeInstances);
}

void CGroupShape::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Group ID", &GroupID);
  visitor.Member(u"Layer", &Layer);
  visitor.Member(u"RtLayer", &RtLayer);
  visitor.Member(u"Layer Mask Owner", &LayerMaskOwner);
  visitor.Member(u"ShowContour", &ShowContour);
}

// Groups can share an instance, which stays with the first.
Result CGroupShape::ResolveReferences(const CLoadContext& context) {
  for (const CPointer<CShapeInstance>& instance : ShapeInstances) {
    if (instance && !instance->Parent) instance->SetParent(this);
  }
  return CNode::ResolveReferences(context);
}

Result CGroupShape::AssignTo(CBase* target, ReleaseList& released) {
  if (target == this) return QV_S_OK;
  auto* group = dynamic_cast<CGroupShape*>(target);
  if (const Result result = Stored::AssignTo(target, released); result.Failed()) return result;
  for (const CPointer<CShapeInstance>& instance : ShapeInstances) {
    if (instance) instance->SetParent(group);
  }
  group->Modified = false;
  return QV_S_OK;
}

Result CGroupShape::AddShapeInstance(CShapeInstance* instance) try {
  if (!instance || instance->Parent || Admit(instance).Failed()) return QV_E_INVALIDARG;
  const CLink<CSpatial> parent(this);  // from here on the instance's link to it takes no memory
  ShapeInstances.emplace_back(instance);
  instance->SetParent(this);
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CGroupShape::SetRefPtrAt(size_t index, CShape* shape) {
  if (!shape || index >= Shapes.size()) return QV_E_INVALIDARG;
  return SetPart(Shapes[index], shape);
}

Result CGroupShape::CollectObjects(std::vector<CSpatial*>& objects) try {
  objects.push_back(this);
  for (const CPointer<CShapeInstance>& instance : ShapeInstances) {
    if (instance) objects.push_back(instance);
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CGroupShape::ListDataControlled(DataCollector& collector) {
  CNode::ListDataControlled(collector);
  collector.EnterAll(Shapes);
  collector.EnterAll(ShapeInstances);
  // It makes the edges that the instances' controls deform.
  if (std::ranges::any_of(ShapeInstances, [](const auto& one) { return one && one->HasDataControls(); }))
    collector.Add(*this);
}

Result CGroupShape::UpdateControls(Time time) {
  RtLayer = Layer;
  return CNode::UpdateControls(time);
}

Result CGroupShape::ApplyControls(Time time) {
  for (size_t i = 0; i < ShapeInstances.size(); ++i) {
    if (const Result result = BuildInstanceEdges(i); result.Failed()) return result;
  }
  return CNode::ApplyControls(time);
}

Result CGroupShape::BuildInstanceEdges(size_t index) try {
  if (index >= ShapeInstances.size()) return QV_E_INVALIDARG;
  CShapeInstance* instance = ShapeInstances[index];
  const CShape* shape = instance ? GetRefPtrAt(instance->ShapeID) : nullptr;
  if (!shape) return QV_S_OK;
  std::vector<CPointer<CEdge>>& edges = instance->InstanceEdges;
  ReleaseList released;
  size_t count = 0;
  for (const CPointer<CEdge>& edge : shape->Edges) {
    if (!edge) continue;
    if (count == edges.size()) edges.emplace_back();
    CPointer<CEdge>& copy = edges[count++];
    if (!copy || copy->References() > 1) copy = MakeObject<CEdge>();  // somebody still has the old one
    if (const Result result = edge->AssignTo(copy, released); result.Failed()) return result;
    if (const Result result = copy->ResetRuntimeCurves(); result.Failed()) return result;
    copy->Modified = edge->HasDataControls();  // the shape's own lies elsewhere then
  }
  edges.resize(count);
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CGroupShape::UpdateShapeBounds() {
  for (const CPointer<CShape>& shape : Shapes) {
    if (!shape) continue;
    if (const Result result = shape->UpdateBound(); result.Failed()) return result;
  }
  return QV_S_OK;
}

const CShape* CGroupShape::GetShownShape(const CShapeInstance* instance) const {
  return instance && instance->Active ? GetRefPtrAt(instance->ShapeID) : nullptr;
}

Result CGroupShape::ComputeBoundingBox() {
  if (const Result result = UpdateShapeBounds(); result.Failed()) return result;
  WorldBound.SetEmpty();
  for (const CPointer<CSpatial>& child : Children) {
    if (!child->Active) continue;
    if (const Result result = child->ComputeBoundingBox(); result.Failed()) return result;
    WorldBound.Merge(child->WorldBound);
  }
  for (const CPointer<CShapeInstance>& instance : ShapeInstances) {
    const CShape* shape = GetShownShape(instance);
    if (!shape) continue;
    instance->WorldBound = MakeBound(*shape, *instance).Transformed(instance->WorldMatrix);
    WorldBound.Merge(instance->WorldBound);
  }
  return QV_S_OK;
}

Result CGroupShape::CollectChildBounds(CBound& bound, bool skipHidden) {
  if (const Result result = UpdateShapeBounds(); result.Failed()) return result;
  CBound all;
  for (const CPointer<CSpatial>& child : Children) {
    CBound childBound;
    const Result filled = child->CollectChildBounds(childBound, skipHidden);
    if (filled.Failed()) return filled;
    if (filled == QV_S_OK) all.Merge(childBound);
  }
  for (const CPointer<CShapeInstance>& instance : ShapeInstances) {
    const CShape* shape = GetShownShape(instance);
    if (!shape || (skipHidden && instance->IsHide)) continue;
    all.Merge(MakeBound(*shape, *instance).Transformed(instance->WorldMatrix));
  }
  if (!all.IsEmpty()) bound = all;
  return QV_S_OK;
}

Result CGroupShape::ComputeBoundInFrame(const CMatrix4& frame, CBound& bound) {
  if (const Result result = UpdateShapeBounds(); result.Failed()) return result;
  const CMatrix4 toFrame = MatrixInverse(frame);
  CBound all;
  for (const CPointer<CShapeInstance>& instance : ShapeInstances) {
    const CShape* shape = GetShownShape(instance);
    if (shape)
      all.Merge(MakeBound(*shape, *instance).Transformed(MatrixMultiply(instance->WorldMatrix, toFrame)));
  }
  if (!all.IsEmpty()) bound = all;
  return QV_S_OK;
}

}  // namespace QV
