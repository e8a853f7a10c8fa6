#include "engine/image/codecs/codec_support.h"

#include <algorithm>
#include <exception>
#include <iterator>

#include "engine/core/math/rounding.h"

namespace QV {

namespace {

constexpr int64_t MOST_PIXELS = int64_t{1} << 28;  // 16,384 x 16,384
constexpr double METRES_PER_INCH = 0.0254f;

// The way out of each pixel format, towards those that codecs take.
struct Step {
  EPixelFormat from;
  EPixelFormat to;
  void (*unpack)(const uint8_t* from, uint8_t* to);  // null: ConvertPixelBuffer knows how
};
constexpr uint8_t From5Bits(int value) {
  return static_cast<uint8_t>(value << 3 | value >> 2);
}
constexpr void UnpackGrey(const uint8_t* from, uint8_t* to) {
  std::fill_n(to, 3, *from);
}
constexpr Step STEPS[] = {
    {PF_BGRA8, PF_BGR8, nullptr},
    {PF_BGR8, PF_RGB_FLOAT, nullptr},
    {PF_RGB565, PF_BGR8,
     [](const uint8_t* from, uint8_t* to) {
       const int word = from[0] | from[1] << 8, green = word >> 5 & 63;
       to[0] = From5Bits(word & 31);
       to[1] = static_cast<uint8_t>(green << 2 | green >> 4);
       to[2] = From5Bits(word >> 11);
     }},
    {PF_GREY8, PF_BGR8, OLDER_REVISION ? UnpackGrey : nullptr},
    {PF_RGB_FLOAT, PF_BGRA8, nullptr},
    {PF_RGB16, PF_BGR8, nullptr},
    {PF_RGBA16, PF_BGRA8,
     [](const uint8_t* from, uint8_t* to) {
       to[0] = from[5];  // the high bytes
       to[1] = from[3];
       to[2] = from[1];
       to[3] = from[7];
     }},
    {PF_RGB16_BIASED, PF_RGB16, nullptr},
    {PF_GREY16, PF_BGR8, nullptr},
    {PF_GREY16_BIASED, PF_GREY8, nullptr},
    {PF_RGB8, PF_BGR8, [](const uint8_t* from, uint8_t* to) { std::reverse_copy(from, from + 3, to); }},
};

Result Unpack(const CPixelBuffer& source, const Step& step, CPixelBuffer& destination) {
  const Result allocated = AllocatePixelBuffer(destination, source.width, source.height, step.to);
  if (allocated.Failed()) return allocated;
  destination.dpiX = source.dpiX;
  destination.dpiY = source.dpiY;
  const PixelMap from(source), to(destination);
  if (from.Failed() || to.Failed()) return QV_E_OUTOFMEMORY;
  for (int32_t y = 0; y < source.height; ++y) {
    const uint8_t* pixel = source.Row(y);
    uint8_t* unpacked = destination.Row(y);
    for (int32_t x = 0; x < source.width;
         ++x, pixel += source.bytesPerPixel, unpacked += destination.bytesPerPixel) {
      step.unpack(pixel, unpacked);
    }
  }
  return QV_S_OK;
}

}  // namespace

Result CheckPictureSize(int64_t width, int64_t height) {
  return width <= 0 || height <= 0 || width > MOST_PIXELS / height ? QV_E_INVALIDARG : QV_S_OK;
}

Result AllocatePicture(CPixelBuffer& buffer, int64_t width, int64_t height, EPixelFormat format) {
  if (const Result result = CheckPictureSize(width, height); result.Failed()) return result;
  return AllocatePixelBuffer(buffer, static_cast<int32_t>(width), static_cast<int32_t>(height), format);
}

Result ConvertToAnyOf(std::span<const EPixelFormat> formats, const CPixelBuffer& source,
                      CPixelBuffer& converted) {
  const CPixelBuffer* picture = &source;
  while (std::ranges::find(formats, picture->format) == formats.end()) {
    const Step* step = std::ranges::find(STEPS, picture->format, &Step::from);
    if (step == std::end(STEPS)) return QV_E_UNSUPPORTED;
    const Result result =
        step->unpack ? Unpack(*picture, *step, converted) : ConvertPixelBuffer(*picture, step->to, converted);
    if (result.Failed()) return result;
    picture = &converted;
  }
  return picture == &source ? QV_S_FALSE : QV_S_OK;
}

bool AppendBytes(std::vector<std::byte>& bytes, const void* data, size_t length) noexcept try {
  const auto* first = static_cast<const std::byte*>(data);
  bytes.insert(bytes.end(), first, first + length);
  return true;
} catch (const std::exception&) {
  return false;
}

int32_t DensityToDotsPerMetre(float density, int unit) {
  return RoundToInt(static_cast<float>(unit == DENSITY_INCH ? density / METRES_PER_INCH : density * 100.0));
}

int32_t DotsPerCentimetreToInch(double dots) {
  return static_cast<int32_t>(std::clamp(dots * 2.54f + 0.5, 0.0, 1e9));
}

int32_t DotsPerMetreToDensity(int32_t dots, int unit) {
  return RoundToInt(static_cast<float>(unit == DENSITY_INCH ? dots * METRES_PER_INCH : dots / 100.0));
}

}  // namespace QV
