#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

#include "base/result.h"
#include "engine/image/codecs/image_codec.h"

namespace QV {

// What an animated image's file says of one frame, besides its pixels.
struct AnimationFrame {
  int32_t dispose = 0;  // 0 undefined, 1 none, 2 background, 3 previous
  int32_t delay = 0;    // in hundredths of a second
  int32_t x = 0;        // where the frame stands on the canvas
  int32_t y = 0;
  uint8_t blue = 0;  // the background
  uint8_t green = 0;
  uint8_t red = 0;
};

// Makes room for a frame and answers the buffer that its pixels go to; null ends the decoding with
// QV_E_OUTOFMEMORY.
using AddAnimationFrame = std::function<CPixelBuffer*(const AnimationFrame& frame)>;

// Decodes all frames of an animated image, in order. A failure in the middle leaves the frames before it.
Result DecodeAnimation(EImageFileFormat format, std::span<const std::byte> data,
                       const AddAnimationFrame& add);

}  // namespace QV
