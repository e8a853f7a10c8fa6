/*
 * Turns an encoded picture in memory into a pixel buffer and back. The first bytes of the data
 * choose the decoder; the decoded pixels are then brought to a colour format, and the resolution
 * that the buffer had before is put back. Decoding takes the format from the data alone, while
 * encoding is told it and knows PNG and BMP. BMP files are put together here byte by byte; the
 * other pictures go to the codecs of their formats.
 */
#include <cstdio>
#include <cstring>
#include <string_view>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

struct Signature {
  std::string_view bytes;
  EImageFileFormat format;
};

// The TIFF entries give their length because they hold a zero byte, at which a plain literal would
// end. Each entry starts with a different byte, so their order does not matter.
constexpr Signature SIGNATURES[] = {
    {"\x89PNG", IFF_PNG},       {"GIF8", IFF_GIF},          {"\xFF\xD8\xFF", IFF_JPG},
    {{"II\x2A\0", 4}, IFF_TIF}, {{"MM\0\x2A", 4}, IFF_TIF}, {"BM", IFF_BMP},
};

bool IsBmpOf32Bits(std::span<const std::byte> data) {
  // The file header has 14 bytes, and another 14 of the picture header precede its bit count. The
  // count is little-endian, so 32 is stored as 32, 0.
  constexpr size_t BIT_COUNT = 28;
  return data.size() > BIT_COUNT + 1 && data[BIT_COUNT] == std::byte{32} &&
         data[BIT_COUNT + 1] == std::byte{0};
}

Result DecodeDetected(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) {
  switch (format) {
    case IFF_PNG:
      return DecodePngImage(buffer, data);
    case IFF_GIF:
      return DecodeGifImage(buffer, data);
    case IFF_JPG:
      return DecodeJpegImage(buffer, data);
    case IFF_TIF:
      return DecodeTiffImage(buffer, data);
    case IFF_BMP:
      return DecodeMagickImage(buffer, format, data);
    default:
      return QV_E_FAIL;
  }
}

// Copied to the file as it stands in memory, so the order and widths of the fields are the file's
// own and the machine must be little-endian. The first 40 bytes, up to colours, are a complete
// header for pictures without alpha.
struct BmpHeader {
  uint32_t headerBytes;
  uint32_t width;
  uint32_t height;
  uint16_t planes = 1;
  uint16_t bits = 24;
  uint32_t compression = 0;
  uint32_t pixelBytes;
  uint32_t dotsPerMetreX = 3780;
  uint32_t dotsPerMetreY = 3780;
  uint32_t colours[2] = {};
  // From here on for pictures with alpha alone, whose channels are named.
  uint32_t redMask = 0xFF0000;
  uint32_t greenMask = 0xFF00;
  uint32_t blueMask = 0xFF;
  uint32_t alphaMask = 0xFF000000;
  uint32_t colourSpace = 0x73524742;  // sRGB
  uint32_t endpointsAndGamma[12] = {};
};
static_assert(sizeof(BmpHeader) == 108);

// Rows go from the bottom up and start at multiples of 4 bytes.
Result EncodeBmpImage(const CPixelBuffer& buffer, std::vector<std::byte>& bytes) {
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  const auto width = static_cast<uint32_t>(buffer.width), height = static_cast<uint32_t>(buffer.height);
  // With 5 pixels of 3 bytes, rowBytes is 15 and stride 16. With 10 such rows the pixels start at
  // 54 and the file has 214 bytes.
  const uint32_t rowBytes = width * static_cast<uint32_t>(buffer.bytesPerPixel),
                 stride = (rowBytes + 3) & ~3u;
  BmpHeader header{.headerBytes = 40, .width = width, .height = height, .pixelBytes = stride * height};
  if (buffer.format == PF_BGRA8) {
    header.headerBytes = sizeof(header);
    header.bits = 32;
    header.compression = 3;  // none, with masks
  }
  const uint32_t pixelStart = 14 + header.headerBytes;
  const uint32_t file[] = {pixelStart + header.pixelBytes, 0, pixelStart};

  bytes.resize(pixelStart + size_t{stride} * height);
  std::memcpy(bytes.data(), "BM", 2);
  std::memcpy(bytes.data() + 2, file, sizeof(file));
  std::memcpy(bytes.data() + 14, &header, header.headerBytes);
  std::byte* row = bytes.data() + pixelStart;
  for (int32_t y = buffer.height; y-- > 0; row += stride) std::memcpy(row, buffer.Row(y), rowBytes);
  return QV_S_OK;
}

}  // namespace

EImageFileFormat DetectImageFormat(std::span<const std::byte> data) {
  const std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
  for (const Signature& signature : SIGNATURES) {
    if (text.starts_with(signature.bytes)) return signature.format;
  }
  return IFF_UNKNOWN;
}

Result DecodePlatformImage(CPixelBuffer& buffer, std::span<const std::byte> data) {
  const int32_t dpiX = buffer.dpiX, dpiY = buffer.dpiY;
  const EImageFileFormat format = DetectImageFormat(data);
  const Result decoded = DecodeDetected(buffer, format, data);
  // The decoders may have set the resolution from the file, so it is restored even when they fail.
  buffer.dpiX = dpiX;
  buffer.dpiY = dpiY;
  if (decoded.Failed()) return decoded == QV_E_OUTOFMEMORY ? decoded : QV_E_FAIL;
  if (format == IFF_BMP && IsBmpOf32Bits(data)) {
    return buffer.format == PF_BGRA8 ? QV_S_OK : ConvertPixelBuffer(buffer, PF_BGRA8, buffer);
  }
  CPixelBuffer converted(buffer.storage);
  converted.rowAlignment = buffer.rowAlignment;
  const Result result = ConvertToAnyOf(COLOUR_PIXELS, buffer, converted);
  // A success other than QV_S_OK leaves the decoded buffer in place and is still reported as
  // QV_S_OK.
  if (result == QV_S_OK) buffer.Swap(converted);
  return result.Ok() ? QV_S_OK : result;
}

Result EncodePlatformImage(const CPixelBuffer& buffer, EImageFileFormat format,
                           std::vector<std::byte>& bytes) {
  if (format == IFF_PNG) return EncodePngImage(buffer, bytes);
  if (format == IFF_BMP) return EncodeBmpImage(buffer, bytes);
  std::fputs("找不到指定的存檔格式!!\n", stderr);
  return QV_E_FILEIO;
}

}  // namespace QV
