#pragma once

#include "engine/core/animation/tamor.h"
#include "engine/core/math/vector.h"

namespace QV {

// The water of a scene: an object of any class, and how the host colours, mirrors and bends what is seen in
// it and through it, from above and from under the surface.
class CWater : public Stored<CWater, CTamor, "CWater", 2, 3> {
 public:
  CPointer<CBase> SubObject;
  CVector3<float> WaterColor;
  bool FogEnable = false;
  CVector3<float> FogColor = RGB_BLUE;
  CVector3<float> FogDistance;
  float RefractRate = 0.5f;
  float ReflectUnder = 1;
  float RefractUnder = 1;
  float ReflectAbove = 1;
  float RefractAbove = 1;
  float ReflectShift = 0;
  float RefractShift = 0;
  float ReflectBlurness = 0;
  float RefractBlurness = 0;
  bool BlurReflect = false;
  bool BlurRefract = false;
  uint32_t Softness = 0;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
