#pragma once

#include <vector>

#include "engine/core/animation/data_control.h"
#include "engine/core/math/bound.h"

namespace QV {

// The points of a lattice. Their x and z are fractions of its box, from the minimum to the maximum corner.
using ControlPoints = std::vector<CVector3<float>>;

// A lattice for free-form deformation. Evaluating it runs its own controls, which move its points; the
// controls that bend shapes and meshes read them here.
class CFFDData : public Stored<CFFDData, CDataControl, "CFFDData", 1, 1> {
 public:
  CBound Bounding;
  int32_t LatticeWidth = 2;  // these three are only kept
  int32_t LatticeHeight = 2;
  int32_t LastIndex = 0;
  Personal<ControlPoints> CurrentPoints;  // of the last evaluation
  ControlPoints StoredPoints;             // without any, nothing is evaluated

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override { return TIME_ZERO; }

 protected:
  void ForgetControls() override { CurrentPoints.clear(); }
};

}  // namespace QV
