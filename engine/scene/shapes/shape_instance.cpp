#include "engine/scene/shapes/shape_instance.h"

#include <algorithm>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/shapes/group_shape.h"

namespace QV {

void CShapeInstance::TransferFields(Record& record) {
  record.Value(ShapeID);
  record.Value(Depth);
  record.Value(ClipDepth);
}

void CShapeInstance::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"ShapeID", &ShapeID);
  visitor.Member(u"Depth", &Depth);
  visitor.Member(u"ClipDepth", &ClipDepth);
}

void CShapeInstance::ListDataControlled(DataCollector& collector) {
  CTamor::ListDataControlled(collector);
}

// The group has made edges for all its instances, and may have no reason to make any now.
void CShapeInstance::ForgetControls() {
  const auto* group = dynamic_cast<const CGroupShape*>(Parent.Get());
  if (!group) return InstanceEdges.clear();
  for (const CPointer<CShapeInstance>& instance : group->ShapeInstances) {
    if (instance) instance->InstanceEdges.clear();
  }
}

// It waits for the group, which makes its edges.
Result CShapeInstance::GetDataUpdateDepth(Time time, DepthCounter& depth) {
  return RaiseToDepth(time, depth, [](CTamor& object, Time at, DepthCounter& own) {
    CSpatial* group = static_cast<CShapeInstance&>(object).Parent;
    return group ? group->RaiseDataUpdateDepth(at, own) : QV_S_OK;
  });
}

}  // namespace QV
