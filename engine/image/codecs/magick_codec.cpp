#include "engine/image/codecs/magick_codec.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <memory>
#include <new>
#include <utility>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"
#include "engine/image/codecs/magick_versions.h"
#include "platform/memory.h"

namespace QV {

namespace {

constexpr int MAGICK_PIXEL_BYTES = 20;  // with an index, and once more for a copy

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

// Short of memory the library hangs, ends the process or moves to the disk, so it isn't called then.
void DemandMemory(size_t bytes) {
  constexpr size_t FOR_ITSELF = 16 << 20;  // its settings and modules
  if (!HasMemoryFor(FOR_ITSELF + bytes)) throw std::bad_alloc();
}

// Starts the library. Its limits hold for the whole process, so they are only ever tightened. It gets no
// threads: one that can't be made ends the process.
void StartLibrary() {
  struct Limit {
    ResourceType resource;
    MagickSizeType value;
  };
  constexpr Limit LIMITS[] = {{WidthResource, 65536},   {HeightResource, 65536}, {MemoryResource, 256 << 20},
                              {MapResource, 512 << 20}, {DiskResource, 1 << 30}, {ThreadResource, 1}};
  static const bool started = [&] {
    DemandMemory(0);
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
Info MakeInfo(EImageFileFormat format, int64_t pixels, size_t fileBytes) {
  StartLibrary();
  DemandMemory(static_cast<size_t>(pixels) * MAGICK_PIXEL_BYTES + 2 * fileBytes);
  Info info(AcquireImageInfo());
  CopyMagickString(info->magick, MagickFormatName(format), sizeof(info->magick));
  return info;
}

// The library parses the profiles that a file carries (XMP, Exif) in quadratic time, and the pixels need
// none. Where it has no option against that, it gets a copy of the file in which they have lost their labels.
std::span<const std::byte> HideProfiles(EImageFileFormat format, std::span<const std::byte> data,
                                        std::vector<std::byte>& copy) {
  if (format != IFF_GIF && format != IFF_TIF) return data;
  const std::vector<size_t> labels = format == IFF_GIF ? FindGifProfiles(data) : FindTiffProfiles(data);
  if (labels.empty()) return data;
  copy.assign(data.begin(), data.end());
  for (const size_t offset : labels) copy[offset] = std::byte{};
  return copy;
}

enum class Frames { First, All };

// The library can stop in a damaged picture without an error. The rows that it hasn't read are as its memory
// was, which may have held anything of the host's.
struct Pictures {
  Images images;
  std::vector<size_t> rowsRead;  // of each image, from the top; all of them when it isn't listed

  size_t RowsRead(size_t index) const { return index < rowsRead.size() ? rowsRead[index] : SIZE_MAX; }
};

// These have a single picture, which the library reads from the top.
bool ReportsRows(EImageFileFormat format) {
  return format == IFF_JPG || format == IFF_HDR;
}

MagickBooleanType CountRow(const char*, MagickOffsetType, MagickSizeType, void* rows) {
  ++*static_cast<size_t*>(rows);
  return MagickTrue;
}

Result ReadImages(EImageFileFormat format, std::span<const std::byte> data, Frames frames,
                  Pictures& pictures) {
  if (format == IFF_JPG && HasTooManyScans(data)) return QV_E_FILEIO;
  std::vector<std::byte> copy;
  data = HideProfiles(format, data, copy);
  // Version 7 takes a TGA file's name for pixels, and drops its alpha on the word of the footer.
  if (format == IFF_TGA) data = copy = MakeBareTga(data);
  PictureHeader header;
  const bool sized = ReadImageHeader(format, data, header).Ok();
  const Info info = MakeInfo(format, sized ? header.width * header.height : 0, data.size());
  if (!*info->magick) return QV_E_FILEIO;
  if (frames == Frames::First) info->number_scenes = 1;
  SetImageOption(info.get(), "tiff:exif-properties", "false");  // only what the pixels need
  SetImageOption(info.get(), "tiff:ignore-layers", "true");
  SetImageOption(info.get(), "tiff:assume-alpha", "true");  // of a further channel, as version 6 always does
  SetImageOption(info.get(), "profile:skip", "APP,ICC,IPTC");
  size_t rows = 0;
  if (ReportsRows(format)) SetImageInfoProgressMonitor(info.get(), CountRow, &rows);
  const Errors errors(AcquireExceptionInfo());
  const auto lacksRoom = [&] {
    return errors->severity == ResourceLimitError || errors->severity == CacheError;
  };
  Images& images = pictures.images;
  images.reset(BlobToImage(info.get(), data.data(), data.size(), errors.get()));
  if (!images && !lacksRoom()) {  // The library refuses a file that lacks its end, if only by a byte: it gets
                                  // zeros there.
    ClearMagickException(errors.get());
    std::vector<std::byte> longer(data.begin(), data.end());
    longer.resize(2 * data.size());
    data = copy = std::move(longer);
    rows = 0;
    images.reset(BlobToImage(info.get(), data.data(), data.size(), errors.get()));
  }
  if (images && ReportsRows(format)) {
    SetImageProgressMonitor(images.get(), nullptr, nullptr);
    pictures.rowsRead = {rows};
  }
  if (images && format == IFF_TIF) {
    const size_t count = GetImageListLength(images.get());
    pictures.rowsRead = CountTiffRowsRead(data, count, Magick::TIFF_BITS_WITHOUT_ROWS);
  }
  // TGA pictures mostly lie upside down, and the library leaves them so.
  if (images && format == IFF_TGA)
    images.reset(AutoOrientImage(images.get(), images->orientation, errors.get()));
  if (images) return QV_S_OK;
  const bool isAllowed = sized && MagickTakes(header.width, header.height);  // then the machine is at fault
  return isAllowed && lacksRoom() ? QV_E_OUTOFMEMORY : QV_E_FILEIO;
}

// For a PNG file the library would trust the lengths in it, and inflate all that it holds.
bool BypassesLibrary(EImageFileFormat format, std::span<const std::byte> data) {
  return format == IFF_PNG || NeedsPlainDecoder(format, data);
}

int32_t DotsPerInch(double resolution, ResolutionType units) {
  if (units == UndefinedResolution) return UNKNOWN_DPI;
  if (units == PixelsPerCentimeterResolution) return DotsPerCentimetreToInch(resolution);
  return resolution > 0 ? static_cast<int32_t>(std::min(resolution, 1e9)) : 0;
}

const char* ChannelMap(const CPixelBuffer& buffer) {
  return buffer.format == PF_BGRA8 ? "BGRA" : "BGR";
}

Result CopyPixels(CPixelBuffer& buffer, Image& image, size_t rowsRead) {
  buffer.dpiX = DotsPerInch(Magick::Resolution(image).x, image.units);
  buffer.dpiY = DotsPerInch(Magick::Resolution(image).y, image.units);
  const Result allocated =
      AllocatePicture(buffer, static_cast<int64_t>(image.columns), static_cast<int64_t>(image.rows),
                      Magick::HasAlpha(image) ? PF_BGRA8 : PF_BGR8);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  const Errors errors(AcquireExceptionInfo());
  if (image.colorspace != sRGBColorspace)
    Magick::Call(TransformImageColorspace, errors.get(), &image, sRGBColorspace);
  for (int32_t y = 0; y < buffer.height; ++y) {
    if (static_cast<size_t>(y) >= rowsRead) {
      std::memset(buffer.Row(y), 0, static_cast<size_t>(buffer.stride));
      continue;
    }
    if (!ExportImagePixels(&image, 0, y, image.columns, 1, ChannelMap(buffer), CharPixel, buffer.Row(y),
                           errors.get())) {
      return QV_E_FILEIO;
    }
  }
  return QV_S_OK;
}

Images CreateMagickImage(const ImageInfo* info, const CPixelBuffer& buffer, ExceptionInfo* errors) {
  Images image(Magick::Call(AcquireImage, errors, info));
  const auto width = static_cast<size_t>(buffer.width);
  if (!image || !Magick::Call(SetImageExtent, errors, image.get(), width, static_cast<size_t>(buffer.height)))
    return nullptr;
  Magick::SetHasAlpha(*image, buffer.format == PF_BGRA8);
  image->orientation = TopLeftOrientation;
  for (int32_t y = 0; y < buffer.height; ++y) {
    if (!Magick::Call(ImportImagePixels, errors, image.get(), 0, y, width, 1, ChannelMap(buffer), CharPixel,
                      buffer.Row(y)))
      return nullptr;
  }
  return image;
}

// Beyond that the library reduces a picture's colours on the disk, which takes minutes.
bool ReducesInMemory(const CPixelBuffer& buffer) {
  constexpr int64_t PIXEL_BYTES = 4 * sizeof(Quantum);
  return MagickTakes(buffer.width, buffer.height) &&
         MagickSizeType(buffer.width * PIXEL_BYTES * buffer.height) < GetMagickResourceLimit(MemoryResource);
}

Result AddFrames(EImageFileFormat format, std::span<const std::byte> data, const AddAnimationFrame& add) {
  Pictures pictures;
  if (const Result result = ReadImages(format, data, Frames::All, pictures); result.Failed()) return result;
  size_t index = 0;
  for (Image* image = pictures.images.get(); image; image = GetNextImageInList(image)) {
    const auto& background = image->background_color;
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
    if (const Result copied = CopyPixels(*buffer, *image, pictures.RowsRead(index++)); copied.Failed())
      return copied;
  }
  return QV_S_OK;
}

}  // namespace

bool MagickTakes(int64_t width, int64_t height) {
  constexpr int64_t USUAL_SIDE = 16000;  // a machine that allows more gets the same codecs as the others
  StartLibrary();
  return std::max(width, height) <= USUAL_SIDE &&
         MagickSizeType(width) <= GetMagickResourceLimit(WidthResource) &&
         MagickSizeType(height) <= GetMagickResourceLimit(HeightResource) &&
         MagickSizeType(width * height * MAGICK_PIXEL_BYTES / 2) <= GetMagickResourceLimit(DiskResource);
}

bool MagickHolds(int64_t width, int64_t height) {
  return MagickTakes(width, height) &&
         MagickSizeType(width * height * MAGICK_PIXEL_BYTES) < GetMagickResourceLimit(MemoryResource);
}

void AddCostOfMagick(EImageFileFormat format, std::span<const std::byte> data, PictureHeader& header) {
  if (BypassesLibrary(format, data)) return;
  header.AddForEachPixel(MAGICK_PIXEL_BYTES, 40);
  header.nanoseconds = 2 * (header.nanoseconds + 1'000'000);               // a file that fails is read again
  if (!MagickHolds(header.width, header.height)) header.SetCostUnknown();  // it would work on the disk
}

Result DecodeMagickImage(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data) {
  if (BypassesLibrary(format, data)) {
    const Result result =
        format == IFF_PNG ? DecodePngImage(buffer, data) : DecodePlainImage(buffer, format, data);
    return result == QV_E_FAIL ? QV_E_FILEIO : result;
  }
  Pictures pictures;
  const Result result = ReadImages(format, data, Frames::First, pictures);
  return result.Failed() ? result : CopyPixels(buffer, *pictures.images, pictures.RowsRead(0));
}

Result DecodeAnimation(EImageFileFormat format, std::span<const std::byte> data,
                       const AddAnimationFrame& add) try {
  if (const EImageFileFormat detected = DetectImageFormat(data); detected != IFF_UNKNOWN) format = detected;
  if (BypassesLibrary(format, data)) {  // a single frame
    CPixelBuffer* buffer = add({});
    return buffer ? DecodeMagickImage(*buffer, format, data) : QV_E_OUTOFMEMORY;
  }
  if (format != IFF_GIF) return AddFrames(format, data, add);
  // One after the other: the library would keep them all in several times their size.
  return SplitGif(data, [&](std::span<const std::byte> frame) { return AddFrames(format, frame, add); });
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

std::vector<uint8_t> ChooseColours(const CPixelBuffer& picture, size_t count) {
  const Info info = MakeInfo(IFF_GIF, int64_t{picture.width} * picture.height, 0);
  info->dither = MagickFalse;
  const Errors errors(AcquireExceptionInfo());
  const std::unique_ptr<QuantizeInfo, Release<DestroyQuantizeInfo>> quantize(AcquireQuantizeInfo(info.get()));
  quantize->number_colors = count;
  const Images image = CreateMagickImage(info.get(), picture, errors.get());
  if (!image || !Magick::Call(QuantizeImage, errors.get(), quantize.get(), image.get())) return {};
  const Images chosen(UniqueImageColors(image.get(), errors.get()));
  if (!chosen) return {};
  std::vector<uint8_t> colours(3 * chosen->columns);
  const bool exported = ExportImagePixels(chosen.get(), 0, 0, chosen->columns, 1, "BGR", CharPixel,
                                          colours.data(), errors.get());
  return exported ? colours : std::vector<uint8_t>();
}

Result EncodeMagickImage(const CPixelBuffer& buffer, EImageFileFormat format, int quality,
                         std::vector<std::byte>& bytes) {
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  if (format == IFF_TGA && !MagickHolds(buffer.width, buffer.height)) return EncodePlainTga(buffer, bytes);
  if (format == IFF_GIF && !ReducesInMemory(buffer)) return EncodeGifImage(buffer, bytes);
  const Info info = MakeInfo(format, int64_t{buffer.width} * buffer.height, buffer.PixelBytes());
  if (!*info->magick) return QV_E_OUTOFMEMORY;  // as for every file that the library doesn't give
  if (quality >= 0) info->quality = static_cast<size_t>(quality);
  const Errors errors(AcquireExceptionInfo());
  const Images image = CreateMagickImage(info.get(), buffer, errors.get());
  if (!image) return QV_E_FAIL;
  // The library would dither even as few colours as a GIF can hold.
  if (format == IFF_GIF && IdentifyPaletteImage(image.get(), errors.get())) image->dither = MagickFalse;
  size_t length = 0;
  const std::unique_ptr<void, Release<RelinquishMagickMemory>> blob(
      ImageToBlob(info.get(), image.get(), &length, errors.get()));
  const bool whole = blob && errors->severity < ErrorException;
  return whole && AppendBytes(bytes, blob.get(), length) ? QV_S_OK : QV_E_OUTOFMEMORY;
}

}  // namespace QV
