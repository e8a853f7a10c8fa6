#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "base/result.h"
#include "engine/image/codecs/image_codec.h"

namespace QV {

// The codecs behind image_codec.h, one for a format or a library. Each decoder finds the pixel format that
// suits the file; each encoder names those that it takes. The times in a header are set high, for the
// slowest file of its kind.

// BGR8 or GREY8. The resolution goes to the buffer in dots per metre, as it does for TIFF.
Result ReadJpegHeader(std::span<const std::byte> data, PictureHeader& header);
Result DecodeJpegImage(CPixelBuffer& buffer, std::span<const std::byte> data);
Result EncodeJpegImage(const CPixelBuffer& buffer, int quality, int densityUnit,
                       std::vector<std::byte>& bytes);

// DecodeJpegImage refuses such a file by itself; a decoder without a limit could take hours.
bool HasTooManyScans(std::span<const std::byte> data);

// BGRA8, BGR8, GREY8, RGB16, RGBA16 or GREY16.
Result ReadTiffHeader(std::span<const std::byte> data, PictureHeader& header);
Result DecodeTiffImage(CPixelBuffer& buffer, std::span<const std::byte> data);
Result EncodeTiffImage(const CPixelBuffer& buffer, int densityUnit, std::vector<std::byte>& bytes);

// How many rows the library behind DecodeMagickImage has read of each picture in a file: none, or all. Where
// a sample has so many bits, it can do without RowsPerStrip.
std::vector<size_t> CountTiffRowsRead(std::span<const std::byte> data, size_t pictures,
                                      uint16_t bitsWithoutRows);

// RGB_FLOAT.
Result ReadHdrHeader(std::span<const std::byte> data, PictureHeader& header);
Result DecodeHdrImage(CPixelBuffer& buffer, std::span<const std::byte> data);
Result EncodeHdrImage(const CPixelBuffer& buffer, std::vector<std::byte>& bytes);

// BGRA8 or BGR8. The resolution goes to the buffer in dots per inch. All that reaches this library throws
// bad_alloc when there is too little memory to call it.
Result DecodeMagickImage(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data);
Result EncodeMagickImage(const CPixelBuffer& buffer, EImageFileFormat format, int quality,
                         std::vector<std::byte>& bytes);

// Makes each frame of a GIF file a file of its own. A failure ends it.
using TakeFile = std::function<Result(std::span<const std::byte> file)>;
Result SplitGif(std::span<const std::byte> data, const TakeFile& take);

// The offsets of the bytes that label the first picture's profiles as such.
std::vector<size_t> FindGifProfiles(std::span<const std::byte> data);
std::vector<size_t> FindTiffProfiles(std::span<const std::byte> data);

// The file without its name and its footer; empty when it is no TGA file.
std::vector<std::byte> MakeBareTga(std::span<const std::byte> data);

// Adds what the library takes beyond the picture itself.
void AddCostOfMagick(EImageFileFormat format, std::span<const std::byte> data, PictureHeader& header);

// The colours that show a picture best: blue, green and red of each. Empty after a failure.
std::vector<uint8_t> ChooseColours(const CPixelBuffer& picture, size_t count);

// BGRA8 or BGR8, for pictures that the library can't hold.
Result EncodeGifImage(const CPixelBuffer& buffer, std::vector<std::byte>& bytes);

// Whether the library's limits allow such a picture at all, and in memory.
bool MagickTakes(int64_t width, int64_t height);
bool MagickHolds(int64_t width, int64_t height);

// The plain forms of BMP and TGA, for pictures that the library can't hold or gets wrong; the header of any
// form.
Result ReadPlainHeader(EImageFileFormat format, std::span<const std::byte> data, PictureHeader& header);
bool NeedsPlainDecoder(EImageFileFormat format, std::span<const std::byte> data);
Result DecodePlainImage(CPixelBuffer& buffer, EImageFileFormat format, std::span<const std::byte> data);
Result EncodePlainTga(const CPixelBuffer& buffer, std::vector<std::byte>& bytes);

// BGRA8 or BGR8, the resolution stays. Takes any data whose first bytes tell its format; writes BMP and PNG.
Result DecodePlatformImage(CPixelBuffer& buffer, std::span<const std::byte> data);
Result EncodePlatformImage(const CPixelBuffer& buffer, EImageFileFormat format,
                           std::vector<std::byte>& bytes);

// The platform codec's parts: BGRA8 or BGR8 for PNG, with the resolution in dots per inch; BGR8 for GIF.
Result ReadPngHeader(std::span<const std::byte> data, PictureHeader& header);
Result DecodePngImage(CPixelBuffer& buffer, std::span<const std::byte> data);
Result EncodePngImage(const CPixelBuffer& buffer, std::vector<std::byte>& bytes);
Result ReadGifHeader(std::span<const std::byte> data, PictureHeader& header);
Result DecodeGifImage(CPixelBuffer& buffer, std::span<const std::byte> data);

// The format that the first bytes tell: BMP, JPEG, PNG, GIF or TIFF, else IFF_UNKNOWN.
EImageFileFormat DetectImageFormat(std::span<const std::byte> data);

}  // namespace QV
