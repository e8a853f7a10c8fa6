#pragma once

#include "engine/core/animation/tamor.h"
#include "engine/scene/shapes/style.h"
#include "engine/scene/shapes/style_color.h"

namespace QV {

enum class ECapStyle : int32_t { CS_ROUND, CS_NONE, CS_SQUARE };
enum class EJoinStyle : int32_t { JS_ROUND, JS_BEVEL, JS_MITER };

enum ELineAttribute : uint8_t {
  ATTR_HAS_FILL = 1,
  ATTR_NO_HSCALE = 2,
  ATTR_NO_VSCALE = 4,
  ATTR_PIXEL_HINTING = 8,
  ATTR_NO_CLOSE = 16
};

// How the edges of a 2D shape are stroked.
class CLineStyle : public Style<CLineStyle, CTamor, "CLineStyle", 1, 2> {
 public:
  CPointer<CBase> LinkedObject;
  float Width = 0;
  CColor Color = CColor::WHITE;
  float Opacity = 1;
  ECapStyle StartCap = ECapStyle::CS_ROUND;
  ECapStyle EndCap = ECapStyle::CS_ROUND;
  EJoinStyle JoinStyle = EJoinStyle::JS_ROUND;
  uint8_t AttributeFlag = 0;  // bits of ELineAttribute
  float MiterLimitFactor = 0;

  float RtWidth = 0;
  CColor RtColor = CColor::WHITE;
  float RtOpacity = 1;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  void ResetRuntimeValues();
  virtual void AdjustColor(const StyleColorShift& shift);
};

}  // namespace QV
