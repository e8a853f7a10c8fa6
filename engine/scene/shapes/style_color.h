#pragma once

#include "engine/core/math/vector.h"

namespace QV {

// By how much a colour is changed. Nothing happens to it by default.
struct StyleColorShift {
  float Hue = 0;  // a full circle is 1
  float Saturation = 0;
  float Brightness = 0;
  float Contrast = 0;  // from -1, which leaves grey
  bool Invert = false;
};

// Changes a colour of a 2D style, but not its alpha.
void StyleColorHelper(CColor& color, const StyleColorShift& shift);

// Hue, saturation and lightness, each from 0 to 1.
struct HslColor {
  float h = 0, s = 0, l = 0;
};

[[nodiscard]] HslColor RgbToHsl(const CColor& color);
void HslToRgb(CColor& color, const HslColor& hsl);  // leaves alpha

}  // namespace QV
