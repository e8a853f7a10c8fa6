#include "engine/scene/shapes/edge.h"

#include <algorithm>
#include <new>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Around the curves' control and anchor points and the start; never empty where there are curves.
CBound2D MakePathBound(const CVector2& start, const std::vector<CEdge::EdgeCurve>& curves) {
  CBound2D bound;
  if (curves.empty()) return bound;
  CVector2 minimum = curves[0].ControlPoint, maximum = minimum;
  for (const auto& [control, anchor] : curves) {
    minimum = MinVector(minimum, MinVector(control, anchor));
    maximum = MaxVector(maximum, MaxVector(control, anchor));
  }
  const bool isPoint = minimum == maximum;
  bound.SetFromMinMax(MinVector(minimum, start), MaxVector(maximum, start));
  if (isPoint || bound.Radius == 0) bound.Radius = std::max(bound.Radius, 1.0f);
  return bound;
}

}  // namespace

void CEdge::TransferFields(Record& record) {
  record.Array(Curves);
  record.Value(StartPoint);
  record.Value(FillStyleID0);
  record.Value(FillStyleID1);
  record.Value(LineStyleID);
  record.Value(NewShape);
  if (record.Reading()) record.Check(ResetRuntimeCurves());
}

void CEdge::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"NewShape", &NewShape);
  visitor.Member(u"FillStyleID0", &FillStyleID0);
  visitor.Member(u"FillStyleID1", &FillStyleID1);
  visitor.Member(u"LineStyleID ", &LineStyleID);
  visitor.Member(u"StartPoint", &StartPoint);
  visitor.Open(u"Curves");
  for (uint32_t i = 0; i < Curves.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"ControlPoint", &Curves[i].ControlPoint);
    visitor.Member(u"AnchorPoint ", &Curves[i].AnchorPoint);
    if (i < RtCurves.size()) {
      visitor.Member(u"Rt_ControlPoint", &RtCurves[i].ControlPoint);
      visitor.Member(u"Rt_AnchorPoint ", &RtCurves[i].AnchorPoint);
    }
    visitor.Close();
  }
  visitor.Close();
  visitor.Member(u"RecalculateBound", &RecalculateBound);
  visitor.Member(u"ReSync", &ReSync);
  visitor.Member(u"RtStartPoint", &RtStartPoint);
  visitor.Member(u"Bound", &Bound);
}

Result CEdge::SetCurve(uint32_t index, const EdgeCurve& curve) try {
  if (index >= Curves.size()) Curves.resize(size_t{index} + 1);
  Curves[index] = curve;
  if (index < RtCurves.size()) RtCurves[index] = curve;
  ReSync = true;
  RecalculateBound = true;
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CEdge::ApplyControls(Time time) {
  if (ReSync) {
    if (const Result result = ResetRuntimeCurves(); result.Failed()) return result;
  }
  return CTamor::ApplyControls(time);
}

Result CEdge::ResetRuntimeCurves() try {
  RtCurves = Curves;
  RtStartPoint = StartPoint;
  ReSync = false;
  RecalculateBound = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

// Leaves alone what controls made of the curves, although they have asked for a new start already. It is here
// that an edge without any starts again: evaluating a scene comes to each edge for its bound.
Result CEdge::UpdateBound() {
  if (RtCurves.size() != Curves.size() || (ReSync && !HasDataControls())) {
    if (const Result result = ResetRuntimeCurves(); result.Failed()) return result;
  }
  if (RecalculateBound) Bound = MakePathBound(RtStartPoint, RtCurves);
  RecalculateBound = false;
  return QV_S_OK;
}

}  // namespace QV
