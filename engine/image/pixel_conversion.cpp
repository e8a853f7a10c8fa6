#include <algorithm>
#include <array>
#include <iterator>

#include "engine/image/pixel_access.h"
#include "engine/image/pixel_buffer.h"

namespace QV {
namespace {

// What most conversions pass on from the one format to the other.
struct Colour {
  uint8_t blue, green, red;
};
struct Grey {
  uint8_t value;
};

// A channel from 0 to 1 as a byte; what is no number counts as 0.
uint8_t ToByte(float channel) {
  const float inRange = channel > 0 ? std::min(channel, 1.0f) : 0.0f;
  return static_cast<uint8_t>(inRange * 255 + 0.5);
}

// A biased code on a scale from 0 to `white`, rounded to the nearest value.
uint32_t FromBiased(uint16_t code, uint32_t white) {
  const uint32_t value = std::clamp<uint32_t>(code, 16383, 49151) - 16383;
  return (value * white + 16384) >> 15;
}
uint8_t ToByte(uint16_t biased) {
  return static_cast<uint8_t>(FromBiased(biased, 255));
}

// The sums are made in this order, in single precision.
constexpr float RED = 0.2126f, GREEN = 0.7152f, BLUE = 0.0722f;
uint8_t Luma(Colour c) {
  return static_cast<uint8_t>(BLUE * c.blue + GREEN * c.green + RED * c.red);
}
uint8_t Luma(uint16_t red, uint16_t green, uint16_t blue) {
  return static_cast<uint8_t>(static_cast<uint32_t>(RED * red + GREEN * green + BLUE * blue) >> 8);
}

template <EPixelFormat From>
auto Read(const uint8_t* p) {
  if constexpr (From == PF_BGRA8 || From == PF_BGR8) {
    return Colour{p[0], p[1], p[2]};
  } else if constexpr (From == PF_RGB8) {
    return Colour{p[2], p[1], p[0]};
  } else if constexpr (From == PF_RGB16) {
    return Colour{p[5], p[3], p[1]};  // the high bytes
  } else if constexpr (From == PF_RGB_FLOAT) {
    const auto channel = [p](size_t i) { return ToByte(GetChannel<float>(p, i)); };
    return Colour{channel(2), channel(1), channel(0)};
  } else if constexpr (From == PF_RGB16_BIASED) {
    const auto channel = [p](size_t i) { return ToByte(GetChannel<uint16_t>(p, i)); };
    return Colour{channel(2), channel(1), channel(0)};
  } else if constexpr (From == PF_GREY8) {
    return Grey{p[0]};
  } else if constexpr (From == PF_GREY16) {
    return Grey{p[1]};
  } else if constexpr (From == PF_GREY16_BIASED) {
    return Grey{ToByte(GetChannel<uint16_t>(p))};
  }
}

template <EPixelFormat To>
void Write(uint8_t* p, Colour c) {
  if constexpr (To == PF_BGRA8) {
    PutChannel(p, c.blue | c.green << 8 | c.red << 16 | 0xFF000000u);
  } else if constexpr (To == PF_BGR8) {
    PutChannel(p, c);
  } else if constexpr (To == PF_RGB8) {
    PutChannel(p, Colour{c.red, c.green, c.blue});
  } else if constexpr (To == PF_RGB565) {
    PutChannel(p, static_cast<uint16_t>((c.blue >> 3) + ((c.green >> 2) << 5) + ((c.red >> 3) << 11)));
  } else if constexpr (To == PF_GREY8) {
    p[0] = Luma(c);
  } else if constexpr (To == PF_GREY16) {
    PutChannel(p, static_cast<uint16_t>(Luma(c) << 8));
  } else if constexpr (To == PF_RGB16) {
    PutChannel(p, static_cast<uint16_t>(c.red * 255), 0);
    PutChannel(p, static_cast<uint16_t>(c.green * 255), 1);
    PutChannel(p, static_cast<uint16_t>(c.blue * 255), 2);
  } else if constexpr (To == PF_RGB_FLOAT) {
    PutChannel(p, c.red / 255.0f, 0);
    PutChannel(p, c.green / 255.0f, 1);
    PutChannel(p, c.blue / 255.0f, 2);
  }
}

template <EPixelFormat To>
void Write(uint8_t* p, Grey grey) {
  if constexpr (To == PF_GREY8) {
    p[0] = grey.value;
  } else if constexpr (To == PF_GREY16) {
    PutChannel(p, static_cast<uint16_t>(grey.value * 255));
  } else if constexpr (To == PF_GREY16_BIASED) {
    PutChannel(p, static_cast<uint16_t>((grey.value * 255u * 65536 + 65535) / 131070 + 16383));
  } else {
    Write<To>(p, Colour{grey.value, grey.value, grey.value});
  }
}

template <EPixelFormat From, EPixelFormat To>
void ConvertPixel(const uint8_t* from, uint8_t* to) {
  if constexpr (From == PF_GREY16 && To == PF_BGRA8) {
    PutChannel(to, from[1] * 0x01010101u);  // alpha too
  } else if constexpr (From == PF_RGB16 && To == PF_GREY8) {
    to[0] = Luma(GetChannel<uint16_t>(from), GetChannel<uint16_t>(from, 1), GetChannel<uint16_t>(from, 2));
  } else if constexpr (From == PF_RGB16_BIASED && To == PF_RGB16) {
    for (size_t i = 0; i < 3; ++i)
      PutChannel(to, static_cast<uint16_t>(FromBiased(GetChannel<uint16_t>(from, i), 65535)), i);
  } else {
    Write<To>(to, Read<From>(from));
  }
}

template <EPixelFormat From, EPixelFormat To>
[[gnu::target_clones("avx2", "default")]] void ConvertRow(const uint8_t* __restrict from,
                                                          uint8_t* __restrict to, size_t pixels) {
  for (size_t i = 0; i < pixels; ++i)
    ConvertPixel<From, To>(from + i * BYTES_PER_PIXEL[From], to + i * BYTES_PER_PIXEL[To]);
}

using RowConverter = void (*)(const uint8_t* from, uint8_t* to, size_t pixels);
using ConverterTable =
    std::array<std::array<RowConverter, std::size(BYTES_PER_PIXEL)>, std::size(BYTES_PER_PIXEL)>;

template <EPixelFormat From, EPixelFormat... To>
constexpr void Add(ConverterTable& table) {
  ((table[From][To] = &ConvertRow<From, To>), ...);
}

// Each format and those that it can be converted to.
constexpr ConverterTable CONVERTERS = [] {
  ConverterTable table{};
  Add<PF_BGRA8, PF_BGR8, PF_RGB565, PF_RGB_FLOAT>(table);
  Add<PF_BGR8, PF_BGRA8, PF_RGB565, PF_RGB_FLOAT>(table);
  Add<PF_RGB_FLOAT, PF_BGRA8, PF_BGR8>(table);
  if (OLDER_REVISION) return table;

  Add<PF_BGRA8, PF_RGB16, PF_RGB8>(table);
  Add<PF_BGR8, PF_GREY8, PF_RGB16, PF_GREY16>(table);
  Add<PF_GREY8, PF_BGRA8, PF_BGR8, PF_RGB16, PF_GREY16, PF_GREY16_BIASED, PF_RGB8>(table);
  Add<PF_RGB_FLOAT, PF_RGB8>(table);
  Add<PF_RGB16, PF_BGR8, PF_GREY8, PF_RGB8>(table);
  Add<PF_RGB16_BIASED, PF_BGR8, PF_RGB16, PF_RGB8>(table);
  Add<PF_GREY16, PF_BGRA8, PF_BGR8, PF_GREY8, PF_RGB8>(table);
  Add<PF_GREY16_BIASED, PF_GREY8>(table);
  Add<PF_RGB8, PF_BGRA8, PF_RGB565, PF_GREY8, PF_RGB_FLOAT, PF_RGB16, PF_GREY16>(table);
  return table;
}();

Result ConvertInPlace(CPixelBuffer& buffer, int32_t format) {
  if (buffer.format == format) return QV_S_FALSE;
  if (buffer.storage == PS_BORROWED) return QV_E_INVALIDARG;
  CPixelBuffer converted(buffer.storage);
  converted.rowAlignment = buffer.rowAlignment;
  const Result result = ConvertPixelBuffer(buffer, format, converted);
  if (result.Ok()) buffer.Swap(converted);
  return result;
}

}  // namespace

Result ConvertPixelBuffer(const CPixelBuffer& source, int32_t format, CPixelBuffer& destination) {
  if (!PixelBufferHasData(source) || !IsPixelFormat(format)) return QV_E_INVALIDARG;
  if (&source == &destination) return ConvertInPlace(destination, format);
  if (source.format == format) return CopyPixelBuffer(destination, source);

  const RowConverter convert = CONVERTERS[source.format][format];
  const Result result = convert ? AllocatePixelBuffer(destination, source.width, source.height, format)
                                : CreatePixelBuffer(destination, source.width, source.height, format);
  if (result.Failed()) return result;
  destination.dpiX = source.dpiX;
  destination.dpiY = source.dpiY;
  if (!convert) return QV_S_OK;

  const PixelMap from(source), to(destination);
  if (from.Failed() || to.Failed()) return QV_E_OUTOFMEMORY;
  for (int32_t y = 0; y < source.height; ++y)
    convert(source.Row(y), destination.Row(y), size_t(source.width));
  return QV_S_OK;
}

}  // namespace QV
