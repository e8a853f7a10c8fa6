#pragma once

#include "engine/core/animation/control.h"
#include "engine/image/animated_image.h"

namespace QV {

// Plays an animated image into an image: each evaluation draws one frame over what is there. An image has no
// controls, so this one stands in the chain of another object, such as the image's texture.
class CAnmImageControl : public Stored<CAnmImageControl, CControl, "CAnmImageControl", 2, 1> {
 public:
  CPointer<CAnmImage> AnmImage;
  CKeptLink<CImage> TargetImage;  // where there is one, it is stored and described in the place of Object
  uint32_t LastIndex = 0;         // the frame that was drawn last

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // A clone takes up its original's picture, where the object has it below.
  Result SetTarget(CTamor* object) override;

  // QV_S_FALSE where there is no frame to draw.
  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Result UpdateControls(Time) override { return QV_S_FALSE; }
  Result ApplyTransform() override { return QV_S_FALSE; }
  bool IsDataControl() const override { return true; }  // though it is stored without that level

  // When the last frame begins. A frame's Delay is the time before it: the first one's counts in a loop
  // alone, where it is how long the last frame stays.
  Time GetEndTime() const override { return SumDelays(1); }

 protected:
  void FinishClone(const CBase& source, const PointerMap& map) override;
  CBase* GetStoredTarget() const override;
  void TransferTarget(Record& record, bool wide) override;

 private:
  Time SumDelays(size_t first) const;
  uint32_t FindFrame(Time time) const;

  CLink<CImage> originalImage;
};

}  // namespace QV
