#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "engine/image/pixel_buffer.h"

namespace QV {

// The formats of image files. The values are stored in content files.
enum EImageFileFormat : int32_t {
  IFF_UNKNOWN = 0,
  IFF_BMP = 1,
  IFF_JPG = 2,
  IFF_PNG = 3,
  IFF_TGA = 4,
  IFF_GIF = 5,
  IFF_TIF = 6,
  IFF_HDR = 7,
};

// The format that a file name's extension stands for, in any letter case; IFF_UNKNOWN for every other one.
EImageFileFormat ImageFileFormatFromExtension(std::u16string_view extension);

// What the start of an image file tells: the picture's size, and what decoding it takes at the worst.
struct PictureHeader {
  int64_t width = 0;
  int64_t height = 0;
  double bytes = 0;
  double nanoseconds = 0;

  void AddForEachPixel(double moreBytes, double moreNanoseconds) {
    const double pixels = static_cast<double>(width) * static_cast<double>(height);
    bytes += pixels * moreBytes;
    nanoseconds += pixels * moreNanoseconds;
  }
  void SetCostUnknown() { nanoseconds = std::numeric_limits<double>::infinity(); }

  uint64_t Cost() const;  // as a LoadAllowance counts
};

// Takes time and memory in proportion to the bytes, whatever they claim. What fails here can't be decoded.
Result ReadImageHeader(EImageFileFormat format, std::span<const std::byte> data, PictureHeader& header);

// Fills the buffer with the picture that an image file's bytes hold. An unknown format is told from the
// bytes.
Result DecodeImageData(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data);

// The same for a file, whose extension names its format. `format`, when given, receives it before the file is
// read; an extension that isn't an image's is QV_E_UNSUPPORTED and leaves `format` alone.
Result DecodeImageFile(CPixelBuffer& buffer, EImageFileFormat* format, std::u16string_view path);

// Whether the picture has transparency that a file of the format doesn't give back.
bool LosesTransparency(const CPixelBuffer& buffer, EImageFileFormat format);

// Turns the buffer's picture into an image file's bytes. A quality below 0 is the codec's default; a density
// unit of 1 stores the resolution per inch, 2 per centimetre, any other none. `bytes` changes only on
// success.
Result EncodeImageData(const CPixelBuffer& buffer, EImageFileFormat format, int quality, int densityUnit,
                       std::vector<std::byte>& bytes);

}  // namespace QV
