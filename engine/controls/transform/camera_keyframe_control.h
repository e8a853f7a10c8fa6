#pragma once

#include "engine/controls/transform/keyframe_control.h"

namespace QV {

// Moves a camera from key to key. Between two views of the same point it swings around that point.
class CCameraKeyframeControl
    : public Stored<CCameraKeyframeControl, CKeyframeControl, "CCameraKeyframeControl", 2, 1> {
 public:
  bool Smooth = true;  // false moves it straight

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  CRts InterpolateKeys(Time time) override;  // never scales
};

}  // namespace QV
