#include "engine/scene/shapes/style_color.h"

#include <algorithm>
#include <array>

namespace QV {
namespace {

// NaN gives 0.
float ClampToUnit(float value) {
  return value > 0 ? std::min(value, 1.0f) : 0.0f;
}

}  // namespace

void StyleColorHelper(CColor& color, const StyleColorShift& shift) {
  const float contrast = std::max(shift.Contrast + 1, 0.0f);
  if (shift.Hue != 0 || shift.Saturation != 0 || shift.Brightness != 0 || contrast != 1) {
    HslColor hsl = RgbToHsl(color);
    hsl.h += shift.Hue;
    hsl.s += shift.Saturation;
    if (hsl.h > 1) hsl.h -= 1;
    else if (hsl.h < 0) hsl.h += 1;
    HslToRgb(color, hsl);
    for (float* channel : {&color.r, &color.g, &color.b}) {
      *channel += shift.Brightness;
      if (contrast != 1) *channel = (*channel - 0.5f) * contrast + 0.5f;
      *channel = ClampToUnit(*channel);
    }
  }
  if (shift.Invert) color = {1 - color.r, 1 - color.g, 1 - color.b, color.a};
}

HslColor RgbToHsl(const CColor& color) {
  const auto [r, g, b, alpha] = color;
  const auto [min, max] = std::minmax({r, g, b});
  const float range = max - min;
  HslColor hsl{0, 0, (max + min) / 2};
  if (range == 0) return hsl;
  hsl.s = range / (hsl.l <= 0.5f ? max + min : 2 - max - min);

  const auto distance = [max, range](float channel) { return (max - channel) / range; };
  if (r == max) hsl.h = g == min ? 5 + distance(b) : 1 - distance(g);
  else if (g == max) hsl.h = b == min ? 1 + distance(r) : 3 - distance(b);
  else hsl.h = r == min ? 3 + distance(g) : 5 - distance(r);
  hsl.h /= 6;
  return hsl;
}

void HslToRgb(CColor& color, const HslColor& hsl) {
  const float h = ClampToUnit(hsl.h), s = ClampToUnit(hsl.s), l = ClampToUnit(hsl.l);
  const float high = l <= 0.5f ? l * (1 + s) : l + s - l * s;
  const float low = 2 * l - high;

  // Around the colour circle one channel at a time rises or falls.
  const int sector = static_cast<int>(h * 6);
  const float way = (high - low) * (h * 6 - static_cast<float>(sector));
  const float rising = low + way, falling = high - way;
  const std::array<std::array<float, 3>, 6> sectors{{{high, rising, low},
                                                     {falling, high, low},
                                                     {low, high, rising},
                                                     {low, falling, high},
                                                     {rising, low, high},
                                                     {high, low, falling}}};
  const auto& [r, g, b] = sectors[static_cast<size_t>(sector % 6)];
  color = {r, g, b, color.a};
}

}  // namespace QV
