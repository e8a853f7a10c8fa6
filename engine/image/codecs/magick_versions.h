#pragma once

#include <cstdint>

// ImageMagick's core library, and all that differs in calling its versions 6 and 7.
#if __has_include(<MagickCore/MagickCore.h>)
#include <MagickCore/MagickCore.h>
#else
#include <magick/MagickCore.h>
#endif

namespace QV::Magick {

#if MagickLibVersion >= 0x700

// For the functions that are told where their errors go in version 7 alone.
auto Call(auto function, ExceptionInfo* errors, auto... arguments) {
  return function(arguments..., errors);
}
inline constexpr uint16_t TIFF_BITS_WITHOUT_ROWS = 16;  // see CountTiffRowsRead
inline PointInfo Resolution(const Image& image) {
  return image.resolution;
}
inline bool HasAlpha(const Image& image) {
  return image.alpha_trait != UndefinedPixelTrait;
}
inline void SetHasAlpha(Image& image, bool has) {
  image.alpha_trait = has ? BlendPixelTrait : UndefinedPixelTrait;
}

#else

auto Call(auto function, ExceptionInfo*, auto... arguments) {
  return function(arguments...);
}
inline constexpr uint16_t TIFF_BITS_WITHOUT_ROWS = UINT16_MAX;
inline PointInfo Resolution(const Image& image) {
  return {image.x_resolution, image.y_resolution};
}
inline bool HasAlpha(const Image& image) {
  return image.matte;
}
inline void SetHasAlpha(Image& image, bool has) {
  image.matte = has ? MagickTrue : MagickFalse;
}

#endif

}  // namespace QV::Magick
