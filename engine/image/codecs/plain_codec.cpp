#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <optional>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

// Where a BMP or TGA file has its pixels, and how.
struct Layout {
  int64_t width = 0;
  int64_t height = 0;
  size_t start = 0;
  size_t pixelBytes = 0;  // 2 for grey and alpha, 3 and 4 for colours, 0 for all forms that aren't plain
  size_t rowPadding = 0;
  bool alpha = false;
  bool bottomUp = true;
  bool mirrored = false;
  bool runs = false;
  bool otherFormat = false;  // a JPEG or PNG file stands in the pixels' place
  int32_t dpiX = UNKNOWN_DPI;
  int32_t dpiY = UNKNOWN_DPI;
};

std::optional<Layout> BmpLayout(std::span<const std::byte> data) {
  constexpr uint16_t BITMAP = 'B' | 'M' << 8, ARRAY = 'B' | 'A' << 8, ICON = 'C' | 'I' << 8;
  size_t at = 0;
  while (ValueAt<uint16_t>(data, at) == ARRAY) at += 14;
  const auto word = [&](size_t offset) { return ValueAt<uint16_t>(data, at + offset); };
  const auto number = [&](size_t offset) { return ValueAt<uint32_t>(data, at + offset); };
  if (word(0) != BITMAP && word(0) != ICON) return std::nullopt;
  const uint32_t headerBytes = number(14);
  if (headerBytes == 12) return Layout{.width = word(18), .height = word(20)};

  const int64_t height = static_cast<int32_t>(number(22));
  const uint32_t bits = word(28), compression = number(30);
  const bool masks = compression == 3 && number(54) == 0xFF0000 && number(58) == 0xFF00 && number(62) == 0xFF;
  const bool plain = (bits == 24 && compression == 0) || (bits == 32 && (compression == 0 || masks));
  return Layout{.width = static_cast<int32_t>(number(18)),
                .height = std::abs(height),
                .start = number(10),
                .pixelBytes = plain ? bits / 8 : 0,
                .rowPadding = bits == 24 ? number(18) % 4 : 0,
                .alpha = masks && headerBytes >= 56 && number(66) == 0xFF000000,
                .bottomUp = height > 0,
                .otherFormat = compression == 4 || compression == 5,
                .dpiX = DotsPerCentimetreToInch(number(38) / 100.0),
                .dpiY = DotsPerCentimetreToInch(number(42) / 100.0)};
}

struct [[gnu::packed]] TgaHeader {
  enum : uint8_t { COLOURS = 2, GREY = 3, RUNS = 8 };       // of the type
  enum : uint8_t { RIGHT_FIRST = 0x10, TOP_FIRST = 0x20 };  // of the flags, above the bits of alpha

  uint8_t nameLength = 0;
  uint8_t hasPalette = 0;
  uint8_t type = COLOURS;
  uint8_t paletteAndOrigin[9] = {};
  uint16_t width = 0;
  uint16_t height = 0;
  uint8_t bits = 0;
  uint8_t flags = 0;
};

std::optional<Layout> TgaLayout(std::span<const std::byte> data) {
  if (data.size() < sizeof(TgaHeader)) return std::nullopt;
  const auto header = ValueAt<TgaHeader>(data, 0);
  const int kind = header.type & ~TgaHeader::RUNS;
  if (kind == 0 || kind > TgaHeader::GREY) return std::nullopt;
  const bool plain = kind == TgaHeader::GREY
                         ? header.bits == 16
                         : kind == TgaHeader::COLOURS && (header.bits == 24 || header.bits == 32);
  return Layout{.width = header.width,
                .height = header.height,
                .start = sizeof(header) + header.nameLength,
                .pixelBytes = plain && !header.hasPalette ? header.bits / 8u : 0,
                .alpha = header.bits != 24,
                .bottomUp = !(header.flags & TgaHeader::TOP_FIRST),
                .mirrored = (header.flags & TgaHeader::RIGHT_FIRST) != 0,
                .runs = (header.type & TgaHeader::RUNS) != 0};
}

std::optional<Layout> LayoutOf(EImageFileFormat format, std::span<const std::byte> data) {
  return format == IFF_BMP ? BmpLayout(data) : format == IFF_TGA ? TgaLayout(data) : std::nullopt;
}

// Gives the pixels as blue, green, red and alpha, in the order of the file; zeros beyond its end.
class PlainPixels {
 public:
  using Pixel = std::array<uint8_t, 4>;

  PlainPixels(const Layout& layout, std::span<const std::byte> data)
      : layout(layout), data(data), position(layout.start) {}

  const Pixel& Next() {
    const bool repeated = left > 0 && repeats;
    if (layout.runs && left-- == 0) {
      const auto code = ValueAt<uint8_t>(data, position++);
      repeats = code >= 128;
      left = code % 128;
    }
    if (repeated) return pixel;
    pixel = ValueAt<Pixel>(data, position);
    position += layout.pixelBytes;
    if (layout.pixelBytes == 2) pixel = {pixel[0], pixel[0], pixel[0], pixel[1]};
    return pixel;
  }

  // False once more is missing than the file has.
  bool EndRow() {
    position += layout.rowPadding;
    return position <= 2 * data.size();
  }

 private:
  const Layout& layout;
  std::span<const std::byte> data;
  size_t position;
  int left = 0;  // of the present packet
  bool repeats = false;
  Pixel pixel{};
};

}  // namespace

Result ReadPlainHeader(EImageFileFormat format, std::span<const std::byte> data, PictureHeader& header) {
  const std::optional<Layout> layout = LayoutOf(format, data);
  if (!layout || layout->width <= 0 || layout->height <= 0) return QV_E_FILEIO;
  header = {layout->width, layout->height};
  header.AddForEachPixel(4, 10);
  if (layout->otherFormat) header.SetCostUnknown();
  return QV_S_OK;
}

bool NeedsPlainDecoder(EImageFileFormat format, std::span<const std::byte> data) {
  const std::optional<Layout> layout = LayoutOf(format, data);
  return layout && layout->pixelBytes &&
         (layout->pixelBytes == 2 || !MagickHolds(layout->width, layout->height));
}

Result DecodePlainImage(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) {
  const std::optional<Layout> layout = LayoutOf(format, data);
  if (!layout || !layout->pixelBytes) return QV_E_FILEIO;
  buffer.dpiX = layout->dpiX;
  buffer.dpiY = layout->dpiY;
  const Result allocated =
      AllocatePicture(buffer, layout->width, layout->height, layout->alpha ? PF_BGRA8 : PF_BGR8);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();

  PlainPixels pixels(*layout, data);
  for (int32_t y = 0; y < buffer.height; ++y) {
    uint8_t* row = buffer.Row(layout->bottomUp ? buffer.height - 1 - y : y);
    for (int32_t x = 0; x < buffer.width; ++x) {
      uint8_t* target = row + ptrdiff_t{layout->mirrored ? buffer.width - 1 - x : x} * buffer.bytesPerPixel;
      const PlainPixels::Pixel& pixel = pixels.Next();
      std::memcpy(target, pixel.data(), 3);
      if (layout->alpha) target[3] = pixel[3];
    }
    if (!pixels.EndRow()) return QV_E_FILEIO;
  }
  return QV_S_OK;
}

Result EncodePlainTga(const CPixelBuffer& buffer, std::vector<std::byte>& bytes) {
  if (std::max(buffer.width, buffer.height) > UINT16_MAX) return QV_E_FAIL;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  const TgaHeader header{
      .width = static_cast<uint16_t>(buffer.width),
      .height = static_cast<uint16_t>(buffer.height),
      .bits = static_cast<uint8_t>(8 * buffer.bytesPerPixel),
      .flags = static_cast<uint8_t>(TgaHeader::TOP_FIRST | (buffer.format == PF_BGRA8 ? 8 : 0))};
  bytes.reserve(sizeof(header) + buffer.PixelBytes());
  bool written = AppendBytes(bytes, &header, sizeof(header));
  for (int32_t y = 0; y < buffer.height && written; ++y)
    written = AppendBytes(bytes, buffer.Row(y), size_t(buffer.width) * size_t(buffer.bytesPerPixel));
  return written ? QV_S_OK : QV_E_OUTOFMEMORY;
}

}  // namespace QV
