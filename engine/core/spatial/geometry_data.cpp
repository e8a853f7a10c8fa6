#include "engine/core/spatial/geometry_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

template <typename T>
size_t TransferCounted(Record& record, CBuffer<T>& buffer) {
  const size_t count = record.Count(buffer.size(), 0);
  record.OptionalElements(buffer, count);
  return count;
}

}  // namespace

void CGeometryData::TransferFields(Record& record) {
  TransferVertices(record);
}

void CGeometryData::TransferVertices(Record& record) {
  record.Array(XYZ);
  record.OptionalElements(XYZMtlID, XYZ.size());
  TransferCounted(record, Normal);
  TransferCounted(record, Color);
  const size_t vertices = TransferCounted(record, VertexXYZMap);
  record.OptionalElements(VertexNormalMap, vertices);
  record.OptionalElements(VertexColorMap, vertices);
  if (record.Reading()) UpdateBound();
}

void CGeometryData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CGeometry Data");
  visitor.Member(u"XYZ", &XYZ);
  visitor.Member(u"Normal", &Normal);
  visitor.Member(u"Color", &Color);
  visitor.Member(u"VertexXYZMap", &VertexXYZMap);
  visitor.Member(u"VertexNormalMap", &VertexNormalMap);
  visitor.Member(u"VertexColorMap", &VertexColorMap);
  visitor.Member(u"XYZMtlID", &XYZMtlID);
  visitor.Member(u"Bound", &Bound);
  visitor.Close();
  CTamor::DescribeMembers(visitor);
}

bool CGeometryData::CompareContent(const CGeometryData* other) const {
  return other && XYZ == other->XYZ && Normal == other->Normal && VertexXYZMap == other->VertexXYZMap &&
         VertexNormalMap == other->VertexNormalMap && Color.size() == other->Color.size() &&
         XYZMtlID.size() == other->XYZMtlID.size() && VertexColorMap.size() == other->VertexColorMap.size();
}

}  // namespace QV
