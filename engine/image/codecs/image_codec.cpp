/*
 * Chooses a codec for each picture and gives callers one way to read headers, decode and encode.
 * FindRoute weighs the named format against the first bytes, and DecodeBy follows the route to an
 * own codec, the platform or Magick. ReadImageHeader takes the same route without decoding, and
 * gives the size, the cost or the codec's error. EncodeImageData first converts the pixels to a
 * kind that EncodablePixels lists, so that list has to agree with the encoder that Encode picks.
 * Lack of memory comes back as QV_E_OUTOFMEMORY, whether it was thrown or left in errno.
 */
#include "engine/image/codecs/image_codec.h"

#include <algorithm>
#include <cerrno>
#include <new>

#include "base/files.h"
#include "base/path.h"
#include "engine/core/load_allowance.h"
#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"
#include "platform/code_page.h"

namespace QV {

namespace {

struct Extension {
  std::u16string_view text;
  EImageFileFormat format;
};
// The texts have no dot, so an extension that is looked up must come without one too.
constexpr Extension EXTENSIONS[] = {
    {u"bmp", IFF_BMP}, {u"dib", IFF_BMP},  {u"jpg", IFF_JPG}, {u"jpeg", IFF_JPG},
    {u"jpe", IFF_JPG}, {u"png", IFF_PNG},  {u"tga", IFF_TGA}, {u"gif", IFF_GIF},
    {u"tif", IFF_TIF}, {u"tiff", IFF_TIF}, {u"hdr", IFF_HDR},
};

// What a file is, and which codec takes it.
struct Route {
  enum Codec { OWN, PLATFORM, MAGICK };
  EImageFileFormat format;
  Codec codec;
};

// Files often have another format's name: what the first bytes say goes before it.
Route FindRoute(EImageFileFormat named, std::span<const std::byte> data) {
  const EImageFileFormat detected = DetectImageFormat(data);
  const EImageFileFormat format = detected == IFF_UNKNOWN ? named : detected;
  if constexpr (OLDER_REVISION)
    return named == IFF_HDR ? Route{named, Route::OWN} : Route{format, Route::MAGICK};
  // A misnamed file goes to the platform even if its real format has an own codec: JPEG bytes
  // under the name .tga give IFF_JPG and PLATFORM.
  if (format != named) return {format, Route::PLATFORM};
  if (format == IFF_BMP || format == IFF_TGA) return {format, Route::MAGICK};
  if (format == IFF_JPG || format == IFF_TIF || format == IFF_HDR) return {format, Route::OWN};
  // PNG and GIF get here, and so does an unknown format. A file named .png whose bytes aren't
  // recognised goes on as IFF_UNKNOWN, not as its name says.
  return {detected, Route::PLATFORM};
}

Result ReadHeaderOf(EImageFileFormat format, std::span<const std::byte> data, PictureHeader& header) {
  switch (format) {
    case IFF_JPG:
      return ReadJpegHeader(data, header);
    case IFF_PNG:
      return ReadPngHeader(data, header);
    case IFF_GIF:
      return ReadGifHeader(data, header);
    case IFF_TIF:
      return ReadTiffHeader(data, header);
    case IFF_HDR:
      return ReadHdrHeader(data, header);
    default:
      return ReadPlainHeader(format, data, header);
  }
}

// The older revision has nothing but the library, which refuses the widest pictures.
bool IsBeyondMagick(EImageFileFormat format, std::span<const std::byte> data) {
  PictureHeader header;
  const bool hasOwnCodec = format == IFF_JPG || format == IFF_GIF || format == IFF_TIF;
  // A header that can't be read counts as not beyond, so Magick gets the data and gives the
  // answer.
  return hasOwnCodec && ReadHeaderOf(format, data, header).Ok() && !MagickTakes(header.width, header.height);
}

Result DecodeBy(const Route& route, CPixelBuffer& buffer, std::span<const std::byte> data) {
  if (route.codec == Route::MAGICK && !IsBeyondMagick(route.format, data))
    return DecodeMagickImage(buffer, route.format, data);
  // What is too large for Magick ends up here as well.
  if (route.codec != Route::OWN) return DecodePlatformImage(buffer, data);
  if (route.format == IFF_JPG) return DecodeJpegImage(buffer, data);
  // FindRoute pairs OWN with JPG, TIF and HDR alone, so what remains is HDR.
  return route.format == IFF_TIF ? DecodeTiffImage(buffer, data) : DecodeHdrImage(buffer, data);
}

// The libraries answer want of memory as they answer damage: errno tells the two apart.
template <typename Work>
Result TellingLackOfMemory(Work work) try {
  // Library calls set errno but don't clear it, so an old ENOMEM would pass for a new one. After a
  // success its value doesn't matter.
  errno = 0;
  const Result result = work();
  return result.Failed() && errno == ENOMEM ? QV_E_OUTOFMEMORY : result;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result Decode(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) {
  return TellingLackOfMemory([&] { return DecodeBy(FindRoute(format, data), buffer, data); });
}

Result Encode(const CPixelBuffer& buffer, EImageFileFormat format, int quality, int densityUnit,
              std::vector<std::byte>& bytes) {
  if constexpr (OLDER_REVISION) {
    // A picture that Magick refuses goes on to the choice below, as PNG and HDR do.
    if (format != IFF_PNG && format != IFF_HDR && MagickTakes(buffer.width, buffer.height))
      return EncodeMagickImage(buffer, format, 100, bytes);
  }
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
  // HDR is the exception because Encode gives it to the own encoder in either revision, and that
  // one reads floats.
  if (OLDER_REVISION && format != IFF_HDR) return COLOUR_PIXELS;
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

uint64_t PictureHeader::Cost() const {
  // The limit keeps the conversion defined for huge values: 1e18 is below the 1.8e19 or so where
  // uint64_t ends.
  const auto whole = [](double value) { return static_cast<uint64_t>(std::min(value, 1e18)); };
  return whole(bytes) + LoadAllowance::CostOfTime(whole(nanoseconds));
}

Result ReadImageHeader(EImageFileFormat format, std::span<const std::byte> data, PictureHeader& header) try {
  if (data.empty()) return QV_E_INVALIDARG;
  const Route route = FindRoute(format, data);
  const Result result = TellingLackOfMemory([&] { return ReadHeaderOf(route.format, data, header); });
  if (result.Failed()) {  // as its codec answers
    // An own codec's error stands as it is. The other routes have one fixed code each, whatever
    // the header's reader said.
    if (result == QV_E_OUTOFMEMORY || route.codec == Route::OWN) return result;
    return route.codec == Route::MAGICK ? QV_E_FILEIO : QV_E_FAIL;
  }
  if (const Result size = CheckPictureSize(header.width, header.height); size.Failed()) return size;

  // For a file of 1,000,000 bytes this adds 20,020,000 nanoseconds, about 20 ms.
  header.nanoseconds += 20'000 + 20.0 * data.size();
  if (route.codec == Route::MAGICK || route.format == IFF_BMP) AddCostOfMagick(route.format, data, header);
  // JPEG bytes under the name .png, for example, take the platform route and count as converted.
  const bool converted = route.codec == Route::PLATFORM && route.format != IFF_PNG && route.format != IFF_GIF;
  if (converted) header.AddForEachPixel(4, 5);
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result DecodeImageData(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) {
  return data.empty() ? QV_E_INVALIDARG : Decode(buffer, format, data);
}

Result DecodeImageFile(CPixelBuffer& buffer, EImageFileFormat* format, std::u16string_view path) {
  const EImageFileFormat found = ImageFileFormatFromExtension(GetPathExtension(path));
  if (found == IFF_UNKNOWN) return QV_E_UNSUPPORTED;
  // Set before the file is read, so callers have it after a later failure too. It is the format of
  // the name, even if the bytes say otherwise.
  if (format) *format = found;
  std::vector<std::byte> data;
  const Result read = ReadWholeFile(path, data);
  return read.Failed() ? read : Decode(buffer, found, data);
}

bool LosesTransparency(const CPixelBuffer& buffer, EImageFileFormat format) {
  if (format != IFF_JPG && format != IFF_GIF && format != IFF_HDR) return false;
  if (buffer.format != PF_BGRA8 && buffer.format != PF_RGBA16) return false;
  const PixelMap map(buffer);
  if (map.Failed() || !buffer.data) return false;
  const bool keepsHoles = OLDER_REVISION && format == IFF_GIF;  // pixels without any opacity
  for (int32_t y = 0; y < buffer.height; ++y) {
    // The last byte of a pixel is at offset 3 in PF_BGRA8 and 7 in PF_RGBA16. A 16-bit alpha of
    // 0xFF80 therefore counts as opaque, and 0xFEFF doesn't.
    const uint8_t* alpha = buffer.Row(y) + buffer.bytesPerPixel - 1;  // its high byte
    for (int32_t x = 0; x < buffer.width; ++x, alpha += buffer.bytesPerPixel) {
      if (*alpha != 255 && !(keepsHoles && *alpha == 0)) return true;
    }
  }
  return false;
}

Result EncodeImageData(const CPixelBuffer& buffer, EImageFileFormat format, int quality, int densityUnit,
                       std::vector<std::byte>& bytes) try {
  if (!PixelBufferHasData(buffer)) return QV_E_INVALIDARG;
  CPixelBuffer converted;
  Result result = ConvertToAnyOf(EncodablePixels(format), buffer, converted);
  if (result.Failed()) return result;
  // Encoding goes to a vector of its own, so a failure leaves the caller's bytes as they were.
  std::vector<std::byte> encoded;
  // QV_S_FALSE means that the buffer's own pixels are to be encoded; converted isn't looked at
  // then.
  result = Encode(result == QV_S_FALSE ? buffer : converted, format, quality, densityUnit, encoded);
  if (result.Ok()) bytes = std::move(encoded);
  return result;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

}  // namespace QV
