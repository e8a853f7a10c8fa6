/*
 * Decodes uncompressed BMP files and plain or run-length TGA files without a library, and writes
 * plain TGA files. BmpLayout and TgaLayout turn a file's header into a common Layout, on which the
 * size check, the choice of decoder and the decoding all rest. DecodePlainImage takes pixels in
 * file order from PlainPixels and puts them where the layout's direction flags say. A Layout with
 * pixelBytes of 0 still gives the size, but its pixels are refused here.
 */
#include <algorithm>
#include <array>
#include <bit>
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
  // Counted from the first byte of the data.
  size_t start = 0;
  size_t pixelBytes = 0;            // 2, 3 or 4; 0 for all forms that aren't plain
  std::array<uint32_t, 4> masks{};  // of blue, green, red and alpha in a pixel of 2 bytes
  // Bytes to skip after the pixels of a row.
  size_t rowPadding = 0;
  bool alpha = false;
  bool alphaIfUsed = false;  // the fourth bytes are alpha unless all of them are 0
  bool bottomUp = true;
  bool mirrored = false;
  bool runs = false;
  bool otherFormat = false;  // a JPEG or PNG file stands in the pixels' place
  int32_t dpiX = UNKNOWN_DPI;
  int32_t dpiY = UNKNOWN_DPI;
};

std::optional<Layout> BmpLayout(std::span<const std::byte> data) {
  // Two letters read as one little-endian number, so the first letter is the low byte.
  constexpr uint16_t BITMAP = 'B' | 'M' << 8, ARRAY = 'B' | 'A' << 8, ICON = 'C' | 'I' << 8;
  size_t at = 0;
  while (ValueAt<uint16_t>(data, at) == ARRAY) at += 14;
  const auto word = [&](size_t offset) { return ValueAt<uint16_t>(data, at + offset); };
  const auto number = [&](size_t offset) { return ValueAt<uint32_t>(data, at + offset); };
  if (word(0) != BITMAP && word(0) != ICON) return std::nullopt;
  const uint32_t headerBytes = number(14);
  // This old header has sizes of 16 bits. pixelBytes stays 0, which leaves the pixels to the
  // library.
  if (headerBytes == 12) return Layout{.width = word(18), .height = word(20)};

  // A negative height means that the top row comes first. In 64 bits even the lowest 32-bit value
  // can be negated.
  const int64_t height = static_cast<int32_t>(number(22));
  const uint32_t bits = word(28), compression = number(30);
  const bool masked = compression == 3;
  // The file lists red, green and blue from offset 54, while Layout wants blue first. Alpha has a
  // mask only in headers of 56 bytes or more. Without masks a pixel has 5 bits per colour.
  const auto masks = masked
                         ? std::array{number(62), number(58), number(54), headerBytes >= 56 ? number(66) : 0}
                         : std::array{0x1Fu, 0x3E0u, 0x7C00u, 0u};
  // Pixels of 4 bytes are copied as they stand, so their masks must already describe blue, green
  // and red in that order.
  const bool wholeBytes = masks[0] == 0xFF && masks[1] == 0xFF00 && masks[2] == 0xFF0000;
  const bool plain = masked ? bits == 16 || (bits == 32 && wholeBytes)
                            : compression == 0 && (bits == 16 || bits == 24 || bits == 32);
  // Rows are filled up to a multiple of 4 bytes: 5 pixels of 24 bits take 15, and the unsigned -15
  // % 4 gives 1. The start isn't moved by the array headers skipped above, as it counts from the
  // beginning of the file.
  return Layout{.width = static_cast<int32_t>(number(18)),
                .height = std::abs(height),
                .start = number(10),
                .pixelBytes = plain ? bits / 8 : 0,
                .masks = masks,
                .rowPadding = -(number(18) * (bits / 8)) % 4,
                .alpha = bits == 16 ? masks[3] != 0 : masks[3] == 0xFF000000,
                .alphaIfUsed = bits == 32 && !masked && headerBytes == 40,
                .bottomUp = height > 0,
                .otherFormat = compression == 4 || compression == 5,
                .dpiX = DotsPerCentimetreToInch(number(38) / 100.0),
                .dpiY = DotsPerCentimetreToInch(number(42) / 100.0)};
}

// Has the 18 bytes of the file's own header in their order, so it is read and written in one
// piece. The defaults describe uncompressed colours without a name or palette.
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
  // Run-length types are the plain ones plus 8, so 10 becomes 2, and the runs are noted separately
  // below.
  const int kind = header.type & ~TgaHeader::RUNS;
  if (kind == 0 || kind > TgaHeader::GREY) return std::nullopt;
  const bool plain = kind == TgaHeader::GREY
                         ? header.bits == 16
                         : kind == TgaHeader::COLOURS && (header.bits == 24 || header.bits == 32);
  // In a grey pixel of 2 bytes the low byte serves as blue, green and red, and the high one as
  // alpha. A palette would stand between the name and the pixels, so such files don't count as
  // plain.
  return Layout{.width = header.width,
                .height = header.height,
                .start = sizeof(header) + header.nameLength,
                .pixelBytes = plain && !header.hasPalette ? header.bits / 8u : 0,
                .masks = {0xFF, 0xFF, 0xFF, 0xFF00},
                .alpha = header.bits != 24,
                .bottomUp = !(header.flags & TgaHeader::TOP_FIRST),
                .mirrored = (header.flags & TgaHeader::RIGHT_FIRST) != 0,
                .runs = (header.type & TgaHeader::RUNS) != 0};
}

std::optional<Layout> LayoutOf(EImageFileFormat format, std::span<const std::byte> data) {
  return format == IFF_BMP ? BmpLayout(data) : format == IFF_TGA ? TgaLayout(data) : std::nullopt;
}

// The bits under a mask, repeated until they fill a byte.
uint8_t ChannelOf(uint32_t pixel, uint32_t mask) {
  // A shift by all 32 bits would be undefined.
  if (mask == 0) return 0;
  // The mask's highest bit moves to bit 31. With mask 0x7C00 the pixel 0x5800 has the bits 10110;
  // one repetition makes them 1011010110, and the top 8 are 181. A single set bit becomes 255.
  uint32_t value = (pixel & mask) << std::countl_zero(mask);
  for (int bits = std::popcount(mask); bits < 8; bits *= 2) value |= value >> bits;
  return static_cast<uint8_t>(value >> 24);
}

bool HasAlpha(const Layout& layout, std::span<const std::byte> data) {
  if (!layout.alphaIfUsed) return layout.alpha;
  // Steps of 4 fit because alphaIfUsed is set for 32 bits alone, where rows have no padding.
  const size_t end = std::min(data.size(), layout.start + 4 * size_t(layout.width) * size_t(layout.height));
  for (size_t at = layout.start + 3; at < end; at += 4) {
    if (data[at] != std::byte{}) return true;
  }
  return false;
}

// Gives the pixels as blue, green, red and alpha, in the order of the file; zeros beyond its end.
class PlainPixels {
 public:
  using Pixel = std::array<uint8_t, 4>;

  PlainPixels(const Layout& layout, std::span<const std::byte> data)
      : layout(layout), data(data), position(layout.start) {}

  const Pixel& Next() {
    // Decided before a new packet is opened, because the first pixel of a repeating packet must
    // still be read. The code 130 means 130 % 128 = 2 repeats after that one, so three equal
    // pixels. Packets may run on into the next row, as nothing is reset there.
    const bool repeated = left > 0 && repeats;
    if (layout.runs && left-- == 0) {
      const auto code = ValueAt<uint8_t>(data, position++);
      repeats = code >= 128;
      left = code % 128;
    }
    if (repeated) return pixel;
    // Takes 4 bytes whatever the pixel's size, though the position moves on by pixelBytes. For 3
    // bytes the last one belongs to the next pixel, and the caller ignores it.
    pixel = ValueAt<Pixel>(data, position);
    position += layout.pixelBytes;
    if (layout.pixelBytes == 2) {
      // Both bytes are saved here before the transform overwrites them.
      const uint32_t word = pixel[0] | pixel[1] << 8;
      std::ranges::transform(layout.masks, pixel.begin(),
                             [&](uint32_t mask) { return ChannelOf(word, mask); });
    }
    return pixel;
  }

  // False once more is missing than the file has.
  bool EndRow() {
    position += layout.rowPadding;
    // Bounds the work for a short file with a huge claimed size: 1000 bytes may be read up to
    // position 2000, the rest being zeros.
    return position <= 2 * data.size();
  }

 private:
  // A reference, so the layout must outlive this object.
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
  // The cost of the file inside can't be told from this header.
  if (layout->otherFormat) header.SetCostUnknown();
  return QV_S_OK;
}

bool NeedsPlainDecoder(EImageFileFormat format, std::span<const std::byte> data) {
  const std::optional<Layout> layout = LayoutOf(format, data);
  // To be refused here: the library would decode a file inside a BMP file past all our checks.
  if (!layout || layout->otherFormat) return format == IFF_BMP;
  // Pixels of 2 bytes are decoded here at any size, the other plain ones just when the library
  // couldn't hold the picture in memory. Forms that aren't plain go to the library.
  return layout->pixelBytes == 2 || (layout->pixelBytes && !MagickHolds(layout->width, layout->height));
}

Result DecodePlainImage(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) {
  const std::optional<Layout> layout = LayoutOf(format, data);
  if (!layout || !layout->pixelBytes) return QV_E_FILEIO;
  buffer.dpiX = layout->dpiX;
  buffer.dpiY = layout->dpiY;
  // Settled before the allocation, since it decides the buffer's format.
  const bool alpha = HasAlpha(*layout, data);
  const Result allocated = AllocatePicture(buffer, layout->width, layout->height, alpha ? PF_BGRA8 : PF_BGR8);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();

  PlainPixels pixels(*layout, data);
  for (int32_t y = 0; y < buffer.height; ++y) {
    // Here y counts rows in the file's order: with 3 rows stored from the bottom, the first goes
    // to row 2.
    uint8_t* row = buffer.Row(layout->bottomUp ? buffer.height - 1 - y : y);
    for (int32_t x = 0; x < buffer.width; ++x) {
      uint8_t* target = row + ptrdiff_t{layout->mirrored ? buffer.width - 1 - x : x} * buffer.bytesPerPixel;
      const PlainPixels::Pixel& pixel = pixels.Next();
      // Three bytes at first, because a fourth would run past the end of a row without alpha.
      std::memcpy(target, pixel.data(), 3);
      if (alpha) target[3] = pixel[3];
    }
    if (!pixels.EndRow()) return QV_E_FILEIO;
  }
  return QV_S_OK;
}

std::vector<std::byte> MakeBareTga(std::span<const std::byte> data) {
  std::vector<std::byte> bare;
  const std::optional<Layout> layout = TgaLayout(data);
  if (!layout || layout->start > data.size()) return bare;
  // Byte 0, the name's length, stays zero, and the pixels or palette follow the header at once. A
  // file of 128 bytes with a name of 10 becomes 18 + 100 + 1 = 119 bytes; the extra zero keeps a
  // footer from being last.
  bare.resize(data.size() - layout->start + sizeof(TgaHeader) + 1);  // a footer counts only at the very end
  std::ranges::copy(data.first(sizeof(TgaHeader)).subspan(1), &bare[1]);
  std::ranges::copy(data.subspan(layout->start), &bare[sizeof(TgaHeader)]);
  return bare;
}

Result EncodePlainTga(const CPixelBuffer& buffer, std::vector<std::byte>& bytes) {
  // The header has 16 bits for each side.
  if (std::max(buffer.width, buffer.height) > UINT16_MAX) return QV_E_FAIL;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  // Top-first lets the rows go out in the buffer's order. The 8 is the number of alpha bits, so a
  // picture with alpha has flags of 0x28.
  const TgaHeader header{
      .width = static_cast<uint16_t>(buffer.width),
      .height = static_cast<uint16_t>(buffer.height),
      .bits = static_cast<uint8_t>(8 * buffer.bytesPerPixel),
      .flags = static_cast<uint8_t>(TgaHeader::TOP_FIRST | (buffer.format == PF_BGRA8 ? 8 : 0))};
  bytes.reserve(sizeof(header) + buffer.PixelBytes());
  bool written = AppendBytes(bytes, &header, sizeof(header));
  // Rows are written to the width of their pixels, not the buffer's stride. The first failed
  // append ends the loop.
  for (int32_t y = 0; y < buffer.height && written; ++y)
    written = AppendBytes(bytes, buffer.Row(y), size_t(buffer.width) * size_t(buffer.bytesPerPixel));
  return written ? QV_S_OK : QV_E_OUTOFMEMORY;
}

}  // namespace QV
