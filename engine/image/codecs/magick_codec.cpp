#include "engine/image/codecs/magick_codec.h"

#include <magick/MagickCore.h>

#include <algorithm>
#include <cstring>
#include <iterator>
#include <memory>
#include <new>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

template <auto Destroy>
struct Release {
  template <typename T>
  void operator()(T* object) const {
    (void)Destroy(object);
  }
};
using Info = std::unique_ptr<ImageInfo, Release<DestroyImageInfo>>;
using Images = std::unique_ptr<Image, Release<DestroyImageList>>;
using Errors = std::unique_ptr<ExceptionInfo, Release<DestroyExceptionInfo>>;

// Starts the library. Its limits hold for the whole process, so they are only ever tightened.
void StartLibrary() {
  struct Limit {
    ResourceType resource;
    MagickSizeType value;
  };
  constexpr Limit LIMITS[] = {{WidthResource, 65536},
                              {HeightResource, 65536},
                              {MemoryResource, 1 << 30},
                              {MapResource, 1 << 30},
                              {DiskResource, 1 << 30}};
  static const bool started = [&] {
    MagickCoreGenesis(nullptr, MagickFalse);
    for (const Limit& limit : LIMITS) {
      SetMagickResourceLimit(limit.resource, std::min(GetMagickResourceLimit(limit.resource), limit.value));
    }
    return true;
  }();
  (void)started;
}

const char* MagickFormatName(EImageFileFormat format) {
  static constexpr const char* NAMES[] = {"", "BMP", "JPEG", "PNG", "TGA", "GIF", "TIFF", "HDR"};
  return format > 0 && size_t(format) < std::size(NAMES) ? NAMES[format] : "";
}

// Naming the format keeps the library from choosing among all its decoders by what the data looks like.
Info MakeInfo(EImageFileFormat format) {
  StartLibrary();
  Info info(AcquireImageInfo());
  CopyMagickString(info->magick, MagickFormatName(format), MaxTextExtent);
  return info;
}

Images ReadImages(EImageFileFormat format, std::span<const std::byte> data) {
  const Info info = MakeInfo(format);
  if (!*info->magick) return nullptr;
  const Errors errors(AcquireExceptionInfo());
  Images images(BlobToImage(info.get(), data.data(), data.size(), errors.get()));
  if (!images) {  // The library refuses a file that lacks its end, if only by a byte: it gets zeros there.
    ClearMagickException(errors.get());
    std::vector<std::byte> longer(data.begin(), data.end());
    longer.resize(2 * data.size());
    images.reset(BlobToImage(info.get(), longer.data(), longer.size(), errors.get()));
  }
  if (!images || format != IFF_TGA) return images;
  // TGA pictures mostly lie upside down, and the library leaves them so.
  return Images(AutoOrientImage(images.get(), images->orientation, errors.get()));
}

void SetResolution(CPixelBuffer& buffer, const Image& image) {
  double x = image.x_resolution, y = image.y_resolution;
  if (image.units == PixelsPerCentimeterResolution) {
    x = x * 2.54f + 0.5;
    y = y * 2.54f + 0.5;
  } else if (image.units == UndefinedResolution) {
    x = y = 300;
  }
  buffer.dpiX = static_cast<int32_t>(std::clamp(x, 0.0, 1e9));
  buffer.dpiY = static_cast<int32_t>(std::clamp(y, 0.0, 1e9));
}

const char* ChannelMap(const CPixelBuffer& buffer) {
  return buffer.format == PF_BGRA8 ? "BGRA" : "BGR";
}

Result CopyPixels(CPixelBuffer& buffer, Image& image) {
  SetResolution(buffer, image);
  const Result allocated =
      AllocatePicture(buffer, static_cast<int64_t>(image.columns), static_cast<int64_t>(image.rows),
                      image.matte ? PF_BGRA8 : PF_BGR8);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  if (image.colorspace != sRGBColorspace) TransformImageColorspace(&image, sRGBColorspace);
  const Errors errors(AcquireExceptionInfo());
  for (int32_t y = 0; y < buffer.height; ++y) {
    if (!ExportImagePixels(&image, 0, y, image.columns, 1, ChannelMap(buffer), CharPixel, buffer.Row(y),
                           errors.get())) {
      return QV_E_FILEIO;
    }
  }
  return QV_S_OK;
}

Images CreateMagickImage(const ImageInfo* info, const CPixelBuffer& buffer) {
  Images image(AcquireImage(info));
  const auto width = static_cast<size_t>(buffer.width);
  if (!image || !SetImageExtent(image.get(), width, static_cast<size_t>(buffer.height))) return nullptr;
  image->matte = buffer.format == PF_BGRA8 ? MagickTrue : MagickFalse;
  image->orientation = TopLeftOrientation;
  for (int32_t y = 0; y < buffer.height; ++y) {
    if (!ImportImagePixels(image.get(), 0, y, width, 1, ChannelMap(buffer), CharPixel, buffer.Row(y)))
      return nullptr;
  }
  return image;
}

}  // namespace

Result DecodeMagickImage(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) {
  const Images images = ReadImages(format, data);
  return images ? CopyPixels(buffer, *images) : QV_E_FILEIO;
}

Result DecodeAnimation(EImageFileFormat format, std::span<const std::byte> data,
                       const AddAnimationFrame& add) try {
  if (format == IFF_PNG) {  // a single frame, and the library would trust the lengths in the file
    CPixelBuffer* buffer = add({});
    return buffer ? DecodePngImage(*buffer, data) : QV_E_OUTOFMEMORY;
  }
  const Images images = ReadImages(format, data);
  if (!images) return QV_E_FILEIO;
  for (Image* image = images.get(); image; image = GetNextImageInList(image)) {
    const PixelPacket& background = image->background_color;
    int32_t dispose;  // files hold values that the library's enumeration lacks
    std::memcpy(&dispose, &image->dispose, sizeof(dispose));
    CPixelBuffer* buffer = add({.dispose = dispose,
                                .delay = static_cast<int32_t>(image->delay),
                                .x = static_cast<int32_t>(image->page.x),
                                .y = static_cast<int32_t>(image->page.y),
                                .blue = ScaleQuantumToChar(background.blue),
                                .green = ScaleQuantumToChar(background.green),
                                .red = ScaleQuantumToChar(background.red)});
    if (!buffer) return QV_E_OUTOFMEMORY;
    if (const Result copied = CopyPixels(*buffer, *image); copied.Failed()) return copied;
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result EncodeMagickImage(const CPixelBuffer& buffer, EImageFileFormat format, int quality,
                         std::vector<std::byte>& bytes) {
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  const Info info = MakeInfo(format);
  if (quality >= 0) info->quality = static_cast<size_t>(quality);
  const Images image = CreateMagickImage(info.get(), buffer);
  if (!image) return QV_E_FAIL;
  const Errors errors(AcquireExceptionInfo());
  // The library would dither even as few colours as a GIF can hold.
  if (format == IFF_GIF && IdentifyPaletteImage(image.get(), errors.get())) image->dither = MagickFalse;
  size_t length = 0;
  const std::unique_ptr<void, Release<RelinquishMagickMemory>> blob(
      ImageToBlob(info.get(), image.get(), &length, errors.get()));
  return blob && AppendBytes(bytes, blob.get(), length) ? QV_S_OK : QV_E_OUTOFMEMORY;
}

}  // namespace QV
