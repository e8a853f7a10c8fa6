#include <algorithm>

#include "engine/image/pixel_access.h"
#include "engine/image/pixel_buffer.h"

namespace QV {
namespace {

// Draws a row of pixels onto another. The opacity goes from 1 to 256.
using RowBlender = void (*)(uint8_t* to, const uint8_t* from, int64_t pixels, int32_t opacity);

// The weight of a source pixel, from 0 to 256.
int32_t Weight(int32_t alpha, int32_t opacity) {
  return alpha ? (alpha + 1) * opacity >> 8 : 0;
}

template <typename Channel>
Channel Mix(Channel to, Channel from, int32_t weight) {
  return static_cast<Channel>((to * (256 - weight) + from * weight) >> 8);
}

// Pixels are taken as words, so that the compiler works on several of them at once.
[[gnu::target_clones("avx2", "default")]] void BlendBgraOverBgra(uint8_t* to, const uint8_t* from,
                                                                 int64_t pixels, int32_t opacity) {
  for (int64_t i = 0; i < pixels; ++i) {
    const auto source = GetChannel<uint32_t>(from + 4 * i), target = GetChannel<uint32_t>(to + 4 * i);
    const int32_t above = Weight(source >> 24, opacity), below = (target >> 24) + 1;
    const int32_t both = above + below - (above * below >> 8);  // up to 256
    // The half keeps a quotient further from the next whole number than single precision errs.
    const float share = 1.0f / static_cast<float>(both);
    uint32_t mixed = static_cast<uint32_t>(both - 1) << 24;
    for (int shift = 0; shift < 24; shift += 8) {
      const int32_t lower = static_cast<int32_t>(target >> shift & 255) * below;
      const int32_t sum = static_cast<int32_t>(source >> shift & 255) * above + lower -
                          (lower * above >> 8);  // up to 255 * both
      mixed |= static_cast<uint32_t>(static_cast<int32_t>((static_cast<float>(sum) + 0.5f) * share)) << shift;
    }
    PutChannel(to + 4 * i, mixed);
  }
}

void CopyBgrOntoBgra(uint8_t* to, const uint8_t* from, int64_t pixels, int32_t opacity) {
  const uint32_t alpha = static_cast<uint32_t>(opacity - 1) << 24;
  for (int64_t i = 0; i < pixels; ++i, from += 3) {
    PutChannel(to + 4 * i, from[0] | from[1] << 8 | from[2] << 16 | alpha);
  }
}

void BlendBgrOverBgr(uint8_t* to, const uint8_t* from, int64_t pixels, int32_t opacity) {
  for (int64_t i = 0; i < 3 * pixels; ++i) to[i] = Mix(to[i], from[i], opacity);
}

[[gnu::target_clones("avx2", "default")]] void BlendBgraOverBgr(uint8_t* to, const uint8_t* from,
                                                                int64_t pixels, int32_t opacity) {
  for (; pixels-- > 0; to += 3, from += 4) {
    const int32_t weight = Weight(from[3], opacity);
    for (int i = 0; i < 3; ++i) to[i] = Mix(to[i], from[i], weight);
  }
}

void BlendRgb16OverRgb16(uint8_t* to, const uint8_t* from, int64_t pixels, int32_t opacity) {
  for (int64_t i = 0; i < 6 * pixels; i += 2) {
    PutChannel(to + i, Mix(GetChannel<uint16_t>(to + i), GetChannel<uint16_t>(from + i), opacity));
  }
}

RowBlender FindBlender(EPixelFormat to, EPixelFormat from) {
  static constexpr struct {
    EPixelFormat to, from;
    RowBlender blend;
  } blenders[] = {
      {PF_BGRA8, PF_BGRA8, &BlendBgraOverBgra},   {PF_BGRA8, PF_BGR8, &CopyBgrOntoBgra},
      {PF_BGR8, PF_BGR8, &BlendBgrOverBgr},       {PF_BGR8, PF_BGRA8, &BlendBgraOverBgr},
      {PF_RGB16, PF_RGB16, &BlendRgb16OverRgb16}, {PF_RGB16_BIASED, PF_RGB16_BIASED, &BlendRgb16OverRgb16},
  };
  for (const auto& blender : blenders) {
    if (blender.to == to && blender.from == from) return blender.blend;
  }
  return nullptr;
}

// One direction of the rectangle, cut to what both buffers have.
struct Range {
  int64_t to, from, length;

  Range(int64_t to, int64_t toSize, int64_t from, int64_t fromSize, int64_t length) {
    const int64_t cut = std::max({int64_t{0}, -to, -from});
    this->to = to + cut;
    this->from = from + cut;
    this->length = std::min({toSize - this->to, fromSize - this->from, length - cut});
  }
};

}  // namespace

Result CompositePixelBuffer(CPixelBuffer& destination, int32_t x, int32_t y, const CPixelBuffer& source,
                            int32_t sourceX, int32_t sourceY, int32_t width, int32_t height,
                            uint8_t opacity) {
  const RowBlender blend = FindBlender(destination.format, source.format);
  if (!blend) return QV_E_FAIL;
  if (!PixelBufferHasData(destination) || !PixelBufferHasData(source)) return QV_E_INVALIDARG;
  if (x >= destination.width || y >= destination.height || sourceX >= source.width ||
      sourceY >= source.height)
    return QV_E_INVALIDARG;
  const Range columns(x, destination.width, sourceX, source.width, width);
  const Range rows(y, destination.height, sourceY, source.height, height);
  if (columns.length < 0 || rows.length < 0) return QV_E_INVALIDARG;

  const PixelMap from(source), to(destination);
  if (from.Failed() || to.Failed()) return QV_E_OUTOFMEMORY;
  for (int64_t row = 0; row < rows.length; ++row) {
    blend(destination.Row(static_cast<int32_t>(rows.to + row)) + columns.to * destination.bytesPerPixel,
          source.Row(static_cast<int32_t>(rows.from + row)) + columns.from * source.bytesPerPixel,
          columns.length, opacity + 1);
  }
  return QV_S_OK;
}

}  // namespace QV
