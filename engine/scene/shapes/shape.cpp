#include "engine/scene/shapes/shape.h"

#include <array>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CShape::TransferFields(Record& record) {
  record.Links(FillStyles);
  record.Links(LineStyles);
  record.Links(Edges);
  record.Value(TextureScale);
  record.Value(GradientUnit);
  record.Value(Plane);
  record.Value(Direction);
}

void CShape::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(FillStyles);
  parts.Own(LineStyles);
  parts.Own(Edges);
}

void CShape::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array planeNames{u"SP_XZ", u"SP_XY", u"SP_YZ"};
  visitor.EnumMember({}, Plane, planeNames);
  visitor.Member(u"Direction", &Direction);
  visitor.Member(u"TextureScale", &TextureScale);
  visitor.Member(u"GradientUnit", &GradientUnit);
  visitor.Member(u"Bound", &Bound);
}

void CShape::ListDataControlled(DataCollector& collector) {
  CTamor::ListDataControlled(collector);
  collector.EnterAll(FillStyles);
  collector.EnterAll(LineStyles);
  collector.EnterAll(Edges);
}

Result CShape::UpdateBound() {
  CBound bound;
  for (const CPointer<CEdge>& edge : Edges) {
    if (!edge) continue;
    if (const Result result = edge->UpdateBound(); result.Failed()) return result;
    bound.Merge(Bound2DTo3D(edge->Bound));
  }
  Bound = bound;
  return QV_S_OK;
}

CVector3<float> CShape::PlanePointTo3D(const CVector2& point) const {
  const float x = point.x * Direction.x, y = point.y * Direction.y;
  switch (Plane) {
    case EShapePlane::SP_XZ:
      return {x, 0, y};
    case EShapePlane::SP_XY:
      return {x, y, 0};
    case EShapePlane::SP_YZ:
      return {0, y, x};
  }
  return {};
}

// A negative direction turns the corners round.
CBound CShape::Bound2DTo3D(const CBound2D& bound) const {
  const CVector3<float> a = PlanePointTo3D(bound.Minimum), b = PlanePointTo3D(bound.Maximum);
  return {{bound.Radius, PlanePointTo3D(bound.Centre), MinVector(a, b), MaxVector(a, b)}};
}

}  // namespace QV
