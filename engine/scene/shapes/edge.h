#pragma once

#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/core/math/bound.h"

namespace QV {

// One path of a 2D shape: from its start point along curves. It borders two areas and can have a stroke.
class CEdge : public Stored<CEdge, CTamor, "CEdge", 1, 0> {
 public:
  // Goes on from where the last curve ended.
  struct EdgeCurve {
    CVector2 ControlPoint;
    CVector2 AnchorPoint;
  };

  bool NewShape = false;
  CVector2 StartPoint;
  std::vector<EdgeCurve> Curves;
  int16_t FillStyleID0 = 0;  // places in the shape's lists, from 1 on; 0 is none
  int16_t FillStyleID1 = 0;
  int16_t LineStyleID = 0;

  // What controls have made of the path, and its bound. Renderers use these.
  CVector2 RtStartPoint;
  std::vector<EdgeCurve> RtCurves;
  Renewed<bool, true> ReSync;  // the next evaluation starts from the stored path
  Renewed<bool, true> RecalculateBound;
  Personal<CBound2D> Bound;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // Changes a curve, or adds it with empty ones up to its place.
  Result SetCurve(uint32_t index, const EdgeCurve& curve);

  Result ApplyControls(Time time) override;
  Result ResetRuntimeCurves();
  Result UpdateBound();
};

}  // namespace QV
