#pragma once

#include "engine/core/spatial/spatial.h"

namespace QV {

// A shadow that the host draws under an object.
class CDropShadowData : public Stored<CDropShadowData, CSpatial, "CDropShadowData", 1, 0> {
 public:
  float Opacity = 0;
  CColor Color;
  bool BackGround = false;  // it lies in the background
  CMatrix4 Transform;
  CMatrix4 RootRts;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ComputeBoundingBox() override;  // only its centre
};

}  // namespace QV
