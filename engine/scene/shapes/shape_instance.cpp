#include "engine/scene/shapes/shape_instance.h"

#include <algorithm>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CShapeInstance::Transfer(Record& record) {
  CSpatial::Transfer(record);
  record.Level(Info);
  record.Value(ShapeID);
  record.Value(Depth);
  record.Value(ClipDepth);
}

void CShapeInstance::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CShapeInstance Member");
  visitor.Member(u"ShapeID", &ShapeID);
  visitor.Member(u"Depth", &Depth);
  visitor.Member(u"ClipDepth", &ClipDepth);
  visitor.Close();
  CSpatial::DescribeMembers(visitor);
}

void CShapeInstance::ListDataControlled(DataCollector& collector) {
  CTamor::ListDataControlled(collector);
}

Result CShapeInstance::GetDataUpdateDepth(Time time, DepthCounter& depth) {
  return GetDepthBelowParent<&CSpatial::RaiseDataUpdateDepth>(*this, time, depth);
}

Result CShapeInstance::GetDataUpdateDepthWithParent(Time time, DepthCounter& depth) {
  return GetDepthBelowParent<&CSpatial::RaiseDataUpdateDepthWithParent>(*this, time, depth);
}

}  // namespace QV
