#pragma once

#include "engine/controls/transform/rts_control.h"

namespace QV {

// Turns its target further from where it stands.
class CRTSOffsetControl : public Stored<CRTSOffsetControl, CRTSControl, "CRTSOffsetControl", 1, 0> {
 public:
  CVector3<float> RotateOffset;  // angles about the X, Y and Z axis

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result UpdateControls(Time time) override;
  Time GetEndTime() const override { return TIME_ZERO; }
};

}  // namespace QV
