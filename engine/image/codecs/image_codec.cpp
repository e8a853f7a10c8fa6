#include "engine/image/codecs/image_codec.h"

#include <algorithm>
#include <new>

#include "base/files.h"
#include "base/path.h"
#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"
#include "platform/code_page.h"

namespace QV {

namespace {

struct Extension {
  std::u16string_view text;
  EImageFileFormat format;
};
constexpr Extension EXTENSIONS[] = {
    {u"bmp", IFF_BMP}, {u"dib", IFF_BMP},  {u"jpg", IFF_JPG}, {u"jpeg", IFF_JPG},
    {u"jpe", IFF_JPG}, {u"png", IFF_PNG},  {u"tga", IFF_TGA}, {u"gif", IFF_GIF},
    {u"tif", IFF_TIF}, {u"tiff", IFF_TIF}, {u"hdr", IFF_HDR},
};

// Files often have another format's name: what the first bytes say goes before it.
Result Decode(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) try {
  const EImageFileFormat detected = DetectImageFormat(data);
  if (detected != IFF_UNKNOWN && detected != format) return DecodePlatformImage(buffer, data);
  switch (format) {
    case IFF_BMP:
    case IFF_TGA:
      return DecodeMagickImage(buffer, format, data);
    case IFF_JPG:
      return DecodeJpegImage(buffer, data);
    case IFF_TIF:
      return DecodeTiffImage(buffer, data);
    case IFF_HDR:
      return DecodeHdrImage(buffer, data);
    default:
      return DecodePlatformImage(buffer, data);
  }
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result Encode(const CPixelBuffer& buffer, EImageFileFormat format, int quality, int densityUnit,
              std::vector<std::byte>& bytes) {
  switch (format) {
    case IFF_TGA:
    case IFF_GIF:
      return EncodeMagickImage(buffer, format, quality, bytes);
    case IFF_JPG:
      return EncodeJpegImage(buffer, quality, densityUnit, bytes);
    case IFF_TIF:
      return EncodeTiffImage(buffer, densityUnit, bytes);
    case IFF_HDR:
      return EncodeHdrImage(buffer, bytes);
    default:
      return EncodePlatformImage(buffer, format, bytes);
  }
}

constexpr EPixelFormat JPEG_PIXELS[] = {PF_BGR8, PF_GREY8};
constexpr EPixelFormat TIFF_PIXELS[] = {PF_BGR8, PF_BGRA8, PF_GREY8, PF_GREY16, PF_RGB16, PF_RGBA16};
constexpr EPixelFormat HDR_PIXELS[] = {PF_RGB_FLOAT};

// The pixels that the format's encoder takes as they are.
std::span<const EPixelFormat> EncodablePixels(EImageFileFormat format) {
  switch (format) {
    case IFF_JPG:
      return JPEG_PIXELS;
    case IFF_TIF:
      return TIFF_PIXELS;
    case IFF_HDR:
      return HDR_PIXELS;
    default:
      return COLOUR_PIXELS;
  }
}

}  // namespace

EImageFileFormat ImageFileFormatFromExtension(std::u16string_view extension) {
  const auto* found = std::ranges::find_if(
      EXTENSIONS, [extension](const Extension& known) { return EqualIgnoringCase(known.text, extension); });
  return found == std::end(EXTENSIONS) ? IFF_UNKNOWN : found->format;
}

Result DecodeImageData(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) {
  return data.empty() ? QV_E_INVALIDARG : Decode(buffer, format, data);
}

Result DecodeImageFile(CPixelBuffer& buffer, EImageFileFormat* format, std::u16string_view path) {
  const EImageFileFormat found = ImageFileFormatFromExtension(GetPathExtension(path));
  if (found == IFF_UNKNOWN) return QV_E_UNSUPPORTED;
  if (format) *format = found;
  std::vector<std::byte> data;
  const Result read = ReadWholeFile(path, data);
  return read.Failed() ? read : Decode(buffer, found, data);
}

Result EncodeImageData(const CPixelBuffer& buffer, EImageFileFormat format, int quality, int densityUnit,
                       std::vector<std::byte>& bytes) try {
  if (!PixelBufferHasData(buffer)) return QV_E_INVALIDARG;
  CPixelBuffer converted;
  Result result = ConvertToAnyOf(EncodablePixels(format), buffer, converted);
  if (result.Failed()) return result;
  std::vector<std::byte> encoded;
  result = Encode(result == QV_S_FALSE ? buffer : converted, format, quality, densityUnit, encoded);
  if (result.Ok()) bytes = std::move(encoded);
  return result;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

}  // namespace QV
