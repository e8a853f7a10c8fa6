#include "engine/scene/shapes/shape_instance.h"

#include <algorithm>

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

Result CShapeInstance::CollectDataControlledObjects(std::set<CTamor*>& objects) {
  return CTamor::CollectDataControlledObjects(objects);
}

Result CShapeInstance::GetDataUpdateDepth(Time time, int32_t& depth) {
  return GetDepthBelowParent(*this, &CSpatial::RaiseDataUpdateDepth, time, depth);
}

Result CShapeInstance::GetDataUpdateDepthWithParent(Time time, int32_t& depth) {
  return GetDepthBelowParent(*this, &CSpatial::RaiseDataUpdateDepthWithParent, time, depth);
}

Result GetDepthBelowParent(CSpatial& object, Result (CSpatial::*raise)(Time, int32_t&), Time time,
                           int32_t& depth) {
  if (object.Dirty) {
    int32_t fromParent = 0;
    if (CSpatial* parent = object.Parent) {
      if (const Result result = (parent->*raise)(time, fromParent); result.Failed()) return result;
    }
    object.Dirty = false;
    object.Depth = std::max(fromParent, object.GetMinimumUpdateDepth());
  }
  depth = std::max<int32_t>(depth, object.Depth);
  return QV_S_OK;
}

}  // namespace QV
