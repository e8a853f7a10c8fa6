#pragma once

#include <cstddef>
#include <cstdint>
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

// Fills the buffer with the picture that an image file's bytes hold. An unknown format is told from the
// bytes.
Result DecodeImageData(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data);

// The same for a file, whose extension names its format. `format`, when given, receives it before the file is
// read; an extension that isn't an image's is QV_E_UNSUPPORTED and leaves `format` alone.
Result DecodeImageFile(CPixelBuffer& buffer, EImageFileFormat* format, std::u16string_view path);

// Turns the buffer's picture into an image file's bytes. A quality below 0 is the codec's default; a density
// unit of 1 stores the resolution per inch, 2 per centimetre, any other none. `bytes` changes only on
// success.
Result EncodeImageData(const CPixelBuffer& buffer, EImageFileFormat format, int quality, int densityUnit,
                       std::vector<std::byte>& bytes);

}  // namespace QV
