#pragma once

#include <vector>

#include "engine/core/math/matrix.h"
#include "engine/scene/materials/material_base.h"
#include "engine/scene/shapes/style.h"
#include "engine/scene/shapes/style_color.h"

namespace QV {

// How the areas between the edges of a 2D shape are filled: here with one colour.
class CFillStyle : public Style<CFillStyle, CTexture, "CFillStyle", 1, 2> {
 public:
  CColor Color = CColor::WHITE;
  float Opacity = 1;
  float RtOpacity = 1;
  CColor RtColor = CColor::WHITE;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  virtual bool HasBitmap() const { return false; }
  virtual bool IsGradientFill() const { return false; }
  virtual void AdjustColor(const StyleColorShift& shift);

  void ResetRuntimeValues();
};

enum class EGradientType : int32_t { Linear, Radial, FocalRadial };

// A fill that goes through a row of colours.
class CGradientFillStyle : public Style<CGradientFillStyle, CFillStyle, "CGradientFillStyle", 1, 0> {
 public:
  struct GradientRec {
    float Ratio = 0;  // where along the gradient the colour stands
    CColor Color;
  };

  EGradientType GradientType = EGradientType::Linear;
  CMatrix4 TransformMatrix;  // from the gradient into the shape
  std::vector<GradientRec> GradientRecs;
  Renewed<bool, true> Update;  // the stored colours are new
  Renewed<bool, true> ReSync;  // the next evaluation starts from the stored gradient
  CMatrix4 RtTransformMatrix;
  std::vector<GradientRec> RtGradientRecs;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  bool IsGradientFill() const override { return true; }
  void AdjustColor(const StyleColorShift& shift) override;
  Result ApplyControls(Time time) override;

  Result ResetRuntimeGradient();

 protected:
  void ForgetControls() override;
};

enum class ERepeatMode : int32_t { Clamp, Mirror, Wrap };

// A fill with a picture.
class CBitmapFillStyle : public Style<CBitmapFillStyle, CFillStyle, "CBitmapFillStyle", 1, 0> {
 public:
  ERepeatMode RepeatMode = ERepeatMode::Clamp;
  CMatrix4 TransformMatrix;  // from the picture into the shape
  CPointer<CBase> Bitmap;
  CMatrix4 RtTransformMatrix;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  bool HasBitmap() const override { return static_cast<bool>(Bitmap); }

  void ResetRuntimeValues();
};

}  // namespace QV
