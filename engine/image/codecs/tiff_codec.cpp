/*
 * Reads and writes TIFF in memory through libtiff. Decoding gathers the tags into a TiffPicture,
 * refuses unsupported depths and then takes one of two paths: a picture that matches an entry of
 * PLAIN_FORMS is copied block by block, and any other is turned into 8-bit colours by the library.
 * Encoding uses the same table to describe the buffer in tags before it writes line by line.
 * CountTiffRowsRead stands apart: it steps through the pictures of a file and tells which of them
 * count as read.
 */
#include <algorithm>
#include <bit>
#include <cstring>
#include <memory>
#include <new>
#include <type_traits>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"
#include "engine/image/codecs/tiff_memory.h"

namespace QV {

namespace {

struct TiffPicture {
  uint32_t width = 0;
  uint32_t height = 0;
  uint16_t photometric = 0;
  uint16_t samples = 1;
  uint16_t bits = 1;
  uint16_t sampleFormat = SAMPLEFORMAT_UINT;
  uint16_t planes = PLANARCONFIG_CONTIG;
  uint16_t orientation = ORIENTATION_TOPLEFT;
  uint16_t extraSamples = 0;

  bool IsGrey() const { return photometric <= PHOTOMETRIC_MINISBLACK; }
};

TiffPicture ReadTags(TIFF* tiff) {
  TiffPicture picture;
  const uint16_t* kinds = nullptr;
  TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &picture.width);
  TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &picture.height);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_SAMPLESPERPIXEL, &picture.samples);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_BITSPERSAMPLE, &picture.bits);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_SAMPLEFORMAT, &picture.sampleFormat);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_PLANARCONFIG, &picture.planes);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_ORIENTATION, &picture.orientation);
  TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &picture.extraSamples, &kinds);
  if (!TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &picture.photometric)) {
    // Without the tag the sample count decides: one or two samples are grey, three or more are
    // RGB.
    picture.photometric = picture.samples < 3 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB;
  }
  return picture;
}

void ReadTiffResolution(TIFF* tiff, CPixelBuffer& buffer) {
  uint16_t unit = RESUNIT_INCH;
  // These stand in for absent tags: a file that gives only 72 across gets 72 by 300 dots an inch.
  float x = 300, y = 300;
  TIFFGetField(tiff, TIFFTAG_RESOLUTIONUNIT, &unit);
  TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &x);
  TIFFGetField(tiff, TIFFTAG_YRESOLUTION, &y);
  // Numbers without a unit are taken as dots an inch. If either is zero or negative, the buffer
  // keeps the resolution it had.
  if (unit == RESUNIT_NONE && x > 0 && y > 0) unit = RESUNIT_INCH;
  if (unit != RESUNIT_INCH && unit != RESUNIT_CENTIMETER) return;
  const int density = unit == RESUNIT_INCH ? DENSITY_INCH : DENSITY_CENTIMETRE;
  buffer.dpiX = DensityToDotsPerMetre(x, density);
  buffer.dpiY = DensityToDotsPerMetre(y, density);
}

// Judges depth and kind of colour before any pixel memory is allocated. RGB with 4 bits a sample
// is refused, for instance, and 64-bit grey passes only where black is zero.
bool IsDepthSupported(const TiffPicture& picture) {
  switch (picture.bits) {
    case 1:
    case 4:
      return picture.IsGrey() || picture.photometric == PHOTOMETRIC_PALETTE;
    case 8:
    case 32:
      return true;
    case 16:
      return picture.photometric != PHOTOMETRIC_PALETTE;
    case 64:
    case 128:
      return picture.photometric == PHOTOMETRIC_MINISBLACK;
    default:
      return false;
  }
}

// The pictures whose samples go to the buffer as they are. The library turns every other one into colours.
struct PlainForm {
  EPixelFormat format;
  uint16_t bits;
  uint16_t samples;
};
// Reading searches by bits and samples, writing by format. EncodeTiffImage takes the first entry
// of a format, so 16 bits must stay ahead of 32 and 64 among those of PF_GREY16.
constexpr PlainForm PLAIN_FORMS[] = {{PF_GREY8, 8, 1},   {PF_GREY16, 16, 1}, {PF_GREY16, 32, 1},
                                     {PF_GREY16, 64, 1}, {PF_BGR8, 8, 3},    {PF_BGRA8, 8, 4},
                                     {PF_RGB16, 16, 3},  {PF_RGBA16, 16, 4}};

const PlainForm* FindPlainForm(const TiffPicture& picture) {
  if (!picture.IsGrey() && picture.photometric != PHOTOMETRIC_RGB) return nullptr;
  // Grey must have one sample and RGB more than one. Grey with alpha has two and therefore goes to
  // the library.
  if (picture.IsGrey() != (picture.samples == 1)) return nullptr;
  for (const PlainForm& form : PLAIN_FORMS) {
    if (form.bits == picture.bits && form.samples == picture.samples) return &form;
  }
  return nullptr;
}

// A strip or a tile: the piece in which the file keeps samples.
class BlockReader {
 public:
  BlockReader(TIFF* tiff, const TiffPicture& picture, size_t pictureBytes)
      : width(picture.width), tiff(tiff), tiled(TIFFIsTiled(tiff) != 0) {
    // For strips the default can be far above the picture's height, as it means one strip for
    // everything, so it is cut to that height below. Tiles keep theirs even where they reach
    // beyond the picture.
    TIFFGetFieldDefaulted(tiff, tiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, &height);
    if (tiled) TIFFGetField(tiff, TIFFTAG_TILEWIDTH, &width);
    else height = std::min(height, picture.height);
    rowBytes = tiled ? TIFFTileRowSize(tiff) : TIFFScanlineSize(tiff);
    size = tiled ? TIFFTileSize(tiff) : TIFFStripSize(tiff);
    constexpr size_t LARGEST_TILE = size_t{1} << 26;  // of a picture that is smaller than its tiles
    // Limits what the tags can make it allocate to the picture's own bytes or 64 MiB, whichever is
    // more. Beyond this, or when memory is short, bytes stays null and HasRows says no.
    if (size > 0 && static_cast<size_t>(size) <= std::max(pictureBytes, LARGEST_TILE)) {
      bytes.reset(new (std::nothrow) uint8_t[static_cast<size_t>(size)]());
    }
  }

  // Whether blocks come in rows of at least this many bytes.
  bool HasRows(size_t length) const {
    // Has to hold before Read or Row is used. rowBytes is tested ahead of the division, the last
    // test keeps every row inside the block, and a width and height above 0 keep the caller's
    // loops moving.
    return bytes && width > 0 && height > 0 && rowBytes > 0 && static_cast<size_t>(rowBytes) >= length &&
           size / rowBytes >= height;
  }
  bool Read(uint32_t left, uint32_t top, uint16_t plane) {
    return tiled
               ? TIFFReadEncodedTile(tiff, TIFFComputeTile(tiff, left, top, 0, plane), bytes.get(), size) >= 0
               : TIFFReadEncodedStrip(tiff, TIFFComputeStrip(tiff, top, plane), bytes.get(), size) >= 0;
  }
  const uint8_t* Row(uint32_t y) const { return bytes.get() + ptrdiff_t{y} * rowBytes; }

  uint32_t width;
  uint32_t height = 0;

 private:
  TIFF* tiff;
  bool tiled;
  tmsize_t rowBytes = 0;
  tmsize_t size = 0;
  std::unique_ptr<uint8_t[]> bytes;
};

bool IsBlueFirst(const CPixelBuffer& buffer) {
  return buffer.format == PF_BGR8 || buffer.format == PF_BGRA8;
}

// Spreads one plane's samples over the pixels.
void CopyPlane(uint8_t* pixel, size_t pixelBytes, const uint8_t* sample, size_t sampleBytes, size_t count) {
  for (; count > 0; --count, pixel += pixelBytes, sample += sampleBytes)
    std::memcpy(pixel, sample, sampleBytes);
}

// Pixels of three or four bytes. All but the last move as four bytes; the next pixel mends what is too much.
void SwapRedAndBlue(uint8_t* to, const uint8_t* from, size_t pixelBytes, size_t count) {
  for (; count > 1; --count, from += pixelBytes, to += pixelBytes) {
    uint32_t pixel;
    std::memcpy(&pixel, from, sizeof(pixel));
    // On a little-endian machine the bytes 11 22 33 44 load as 0x44332211, are reversed to
    // 0x11223344, rotated to 0x44112233 and stored as 33 22 11 44: the first and third change
    // places.
    pixel = std::rotr(__builtin_bswap32(pixel), 8);
    std::memcpy(to, &pixel, sizeof(pixel));
  }
  // The last pixel moves by its exact length, so that nothing past the row is read or written.
  std::memcpy(to, from, count * pixelBytes);
  if (count > 0) std::swap(to[0], to[2]);
}

// The upper 16 bits of integers; floating-point numbers have black at 0 and white at 1.
template <typename Sample>
void NarrowGrey(uint8_t* pixel, const uint8_t* source, size_t count) {
  for (; count > 0; --count, pixel += sizeof(uint16_t), source += sizeof(Sample)) {
    Sample sample;
    std::memcpy(&sample, source, sizeof(sample));
    // 0x12345678 becomes 0x1234, and 64-bit integers shift by 48. Of the real numbers, 0.5 gives
    // 32767, 2.0 is held at 65535, and negative ones and NaN fail the comparison and give 0.
    uint16_t grey;
    if constexpr (std::is_integral_v<Sample>)
      grey = static_cast<uint16_t>(sample >> (8 * sizeof(Sample) - 16));
    else grey = static_cast<uint16_t>(sample > 0 ? std::min<Sample>(sample, 1) * 65535 : 0);
    std::memcpy(pixel, &grey, sizeof(grey));
  }
}

void CopyRow(uint8_t* row, const uint8_t* source, size_t columns, const CPixelBuffer& buffer,
             const TiffPicture& picture) {
  const size_t length = columns * size_t(buffer.bytesPerPixel);
  const bool real = picture.sampleFormat == SAMPLEFORMAT_IEEEFP;
  // Blue-first buffers have 8-bit samples, and PLAIN_FORMS has 32 and 64 bits for a single grey
  // sample alone, so the narrowing below need not look at the sample count.
  if (IsBlueFirst(buffer)) SwapRedAndBlue(row, source, picture.samples, columns);
  else if (picture.bits == 32) (real ? NarrowGrey<float> : NarrowGrey<uint32_t>)(row, source, columns);
  else if (picture.bits == 64) (real ? NarrowGrey<double> : NarrowGrey<uint64_t>)(row, source, columns);
  else std::memcpy(row, source, length);
  // Done last, on the finished 8-bit or 16-bit samples. Inverting each byte inverts the whole
  // number: 0x1234 becomes 0xEDCB.
  if (picture.photometric == PHOTOMETRIC_MINISWHITE) {
    std::transform(row, row + length, row, [](uint8_t byte) { return uint8_t(~byte); });
  }
}

// As the library does for the pictures that it converts: by mirroring alone. The pixels have four bytes.
void TurnUpright(const CPixelBuffer& buffer, uint16_t orientation) {
  // Orientations 5 to 8 ask for a quarter turn as well; they are folded onto 1 to 4 and get only
  // the mirroring, so 6 acts as 2. A 0 matches no corner and changes nothing.
  const int corner = (orientation - 1) % 4 + 1;
  const size_t rowBytes = 4 * size_t(buffer.width);
  if (corner == ORIENTATION_BOTRIGHT || corner == ORIENTATION_BOTLEFT) {
    for (int32_t y = 0; y < buffer.height / 2; ++y)
      std::swap_ranges(buffer.Row(y), buffer.Row(y) + rowBytes, buffer.Row(buffer.height - 1 - y));
  }
  if (corner != ORIENTATION_BOTRIGHT && corner != ORIENTATION_TOPRIGHT) return;
  for (int32_t y = 0; y < buffer.height; ++y) {
    for (uint8_t *left = buffer.Row(y), *right = left + rowBytes - 4; left < right; left += 4, right -= 4)
      std::swap_ranges(left, left + 4, right);
  }
}

bool ReadPlainPicture(TIFF* tiff, const TiffPicture& picture, const CPixelBuffer& buffer) {
  const uint16_t planes = picture.planes == PLANARCONFIG_SEPARATE ? picture.samples : 1;
  const size_t pixelBytes = size_t(buffer.bytesPerPixel), sampleBytes = picture.bits / 8;
  BlockReader block(tiff, picture, buffer.PixelBytes());
  // A tile may be wider than the picture, hence the smaller width. For 100 pixels of 8-bit RGB a
  // row needs 300 bytes, or 100 when each colour has its own plane.
  if (!block.HasRows(std::min(block.width, picture.width) * sampleBytes * picture.samples / planes))
    return false;

  for (uint32_t top = 0; top < picture.height; top += block.height) {
    const uint32_t rows = std::min(block.height, picture.height - top);
    for (uint32_t left = 0; left < picture.width; left += block.width) {
      // Blocks at the right edge are cut: tiles of 64 on a width of 100 give 64 and then 36
      // columns.
      const size_t columns = std::min(block.width, picture.width - left);
      const auto Row = [&](uint32_t y) { return buffer.Row(int32_t(top + y)) + left * pixelBytes; };
      for (uint16_t plane = 0; plane < planes; ++plane) {
        if (!block.Read(left, top, plane)) return false;
        // Files keep red, green, blue, alpha, so planes 0 to 3 go to channels 2, 1, 0, 3 of a
        // blue-first buffer.
        const size_t channel = IsBlueFirst(buffer) && plane < 3 ? 2 - plane : plane;
        for (uint32_t y = 0; y < rows; ++y) {
          // Separate planes occur here only with three or four samples of 8 or 16 bits, which need
          // neither narrowing nor inverting.
          if (planes == 1) CopyRow(Row(y), block.Row(y), columns, buffer, picture);
          else CopyPlane(Row(y) + channel * sampleBytes, pixelBytes, block.Row(y), sampleBytes, columns);
        }
      }
    }
  }
  // Pictures with alpha are the ones that the engine has always turned upright.
  if (buffer.format == PF_BGRA8) TurnUpright(buffer, picture.orientation);
  return true;
}

EPixelFormat ConvertedFormat(const TiffPicture& picture) {
  // Tested first, so that ink colours with extra samples still get no alpha.
  if (picture.photometric == PHOTOMETRIC_SEPARATED) return PF_BGR8;
  const bool alpha =
      picture.extraSamples > 0 || (picture.photometric == PHOTOMETRIC_RGB && picture.samples > 3);
  if (alpha) return PF_BGRA8;
  return picture.IsGrey() ? PF_GREY8 : PF_BGR8;
}

// Has the library turn the picture into colours of 8 bits a channel.
bool ReadConvertedPicture(TIFF* tiff, const TiffPicture& picture, const CPixelBuffer& buffer) {
  const std::unique_ptr<uint32_t[]> raster(new (std::nothrow)
                                               uint32_t[size_t{picture.width} * picture.height]);
  // The library itself mirrors the rows to start at the top left, so TurnUpright is not called on
  // this path. The last argument makes it stop at the first error.
  if (!raster ||
      !TIFFReadRGBAImageOriented(tiff, picture.width, picture.height, raster.get(), ORIENTATION_TOPLEFT, 1)) {
    return false;
  }
  const uint32_t* colour = raster.get();
  for (int32_t y = 0; y < buffer.height; ++y) {
    uint8_t* pixel = buffer.Row(y);
    for (int32_t x = 0; x < buffer.width; ++x, ++colour, pixel += buffer.bytesPerPixel) {
      const uint8_t channels[] = {uint8_t(TIFFGetB(*colour)), uint8_t(TIFFGetG(*colour)),
                                  uint8_t(TIFFGetR(*colour)), uint8_t(TIFFGetA(*colour))};
      // Copies the first one, three or four channels. For PF_GREY8 that is blue alone, which
      // equals red and green in a grey picture.
      std::memcpy(pixel, channels, size_t(buffer.bytesPerPixel));
    }
  }
  return true;
}

// ImageMagick reads most pictures by their blocks. The others it leaves to TIFFReadRGBAImage, and goes on
// when that fails.
bool IsLeftUnread(TIFF* tiff, uint16_t bitsWithoutRows) {
  constexpr uint16_t COMPRESSIONS[] = {COMPRESSION_CCITTFAX3, COMPRESSION_OJPEG, COMPRESSION_JPEG};
  constexpr uint16_t COLOURS[] = {PHOTOMETRIC_YCBCR, PHOTOMETRIC_LOGLUV};
  const TiffPicture picture = ReadTags(tiff);
  uint16_t compression = COMPRESSION_NONE;
  uint32_t rows = 0;
  TIFFGetField(tiff, TIFFTAG_COMPRESSION, &compression);
  const bool hasBlocks =
      picture.bits >= bitsWithoutRows || TIFFIsTiled(tiff) || TIFFGetField(tiff, TIFFTAG_ROWSPERSTRIP, &rows);
  if (hasBlocks && !std::ranges::count(COMPRESSIONS, compression) &&
      !std::ranges::count(COLOURS, picture.photometric))
    return false;
  const std::unique_ptr<uint32_t[]> raster(new uint32_t[size_t{picture.width} * picture.height]);
  // The pixels are thrown away; only the verdict counts. With 0 as the last argument the library
  // goes on past errors where it can, unlike in ReadConvertedPicture.
  return !TIFFReadRGBAImage(tiff, picture.width, picture.height, raster.get(), 0);
}

void SetResolution(TIFF* tiff, const CPixelBuffer& buffer, int unit) {
  if (unit != DENSITY_INCH && unit != DENSITY_CENTIMETRE) return;
  TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, unit == DENSITY_INCH ? RESUNIT_INCH : RESUNIT_CENTIMETER);
  TIFFSetField(tiff, TIFFTAG_XRESOLUTION, double(DotsPerMetreToDensity(buffer.dpiX, unit)));
  TIFFSetField(tiff, TIFFTAG_YRESOLUTION, double(DotsPerMetreToDensity(buffer.dpiY, unit)));
}

void SetTags(TIFF* tiff, const CPixelBuffer& buffer, const PlainForm& form) {
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, buffer.width);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, buffer.height);
  TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT);
  TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, form.samples);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, form.bits);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, form.samples == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
  constexpr uint16_t ALPHA = EXTRASAMPLE_UNASSALPHA;
  // PF_BGRA8 goes without the tag; on reading, FindPlainForm tells it by its four samples.
  if (form.format == PF_RGBA16) TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &ALPHA);
  TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
  // The library works this out from the length of a line, so width, samples, bits and planes must
  // be set before.
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
  // The library knows this tag only once LZW is chosen, so it has to follow the compression.
  TIFFSetField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
}

}  // namespace

Result DecodeTiffImage(CPixelBuffer& buffer, std::span<const std::byte> data) {
  // Declared before the handle and so destroyed after it, since the handle works on this memory.
  TiffMemory file(data);
  const TiffHandle tiff = file.Open();
  if (!tiff) return QV_E_FAIL;
  const TiffPicture picture = ReadTags(tiff.get());
  ReadTiffResolution(tiff.get(), buffer);
  if (!IsDepthSupported(picture)) return QV_E_BADFORMAT;

  const PlainForm* form = FindPlainForm(picture);
  const Result allocated =
      AllocatePicture(buffer, picture.width, picture.height, form ? form->format : ConvertedFormat(picture));
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  const bool read = (form ? ReadPlainPicture : ReadConvertedPicture)(tiff.get(), picture, buffer);
  return read ? QV_S_OK : QV_E_FAIL;
}

std::vector<size_t> CountTiffRowsRead(std::span<const std::byte> data, size_t pictures,
                                      uint16_t bitsWithoutRows) {
  TiffMemory file(data);
  const TiffHandle tiff = file.Open();
  std::vector<size_t> rows;
  // Opening already loads the first picture. Once found is false it stays false and the rest is
  // filled with 0: a file of 2 readable pictures, asked for 4, gives SIZE_MAX, SIZE_MAX, 0, 0.
  for (bool found = tiff != nullptr; rows.size() < pictures; found = found && TIFFReadDirectory(tiff.get()))
    rows.push_back(found && !IsLeftUnread(tiff.get(), bitsWithoutRows) ? SIZE_MAX : 0);
  return rows;
}

Result EncodeTiffImage(const CPixelBuffer& buffer, int densityUnit, std::vector<std::byte>& bytes) {
  const auto* form = std::ranges::find(PLAIN_FORMS, buffer.format, &PlainForm::format);
  if (form == std::end(PLAIN_FORMS)) return QV_E_UNSUPPORTED;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  TiffMemory file(bytes);
  const TiffHandle tiff = file.Open();
  if (!tiff) return QV_E_FAIL;
  SetTags(tiff.get(), buffer, *form);
  SetResolution(tiff.get(), buffer, densityUnit);

  // The library may change the row it is given, as the horizontal predictor does, so it gets a
  // copy and the buffer stays as it was.
  std::vector<uint8_t> row(size_t(buffer.width) * size_t(buffer.bytesPerPixel));
  for (int32_t y = 0; y < buffer.height; ++y) {
    if (IsBlueFirst(buffer)) SwapRedAndBlue(row.data(), buffer.Row(y), form->samples, size_t(buffer.width));
    else std::memcpy(row.data(), buffer.Row(y), row.size());
    if (TIFFWriteScanline(tiff.get(), row.data(), uint32_t(y), 0) < 0) return QV_E_FAIL;
  }
  // Writes out what is still held back, so that a failure on the last strip is reported here.
  return TIFFFlush(tiff.get()) ? QV_S_OK : QV_E_FAIL;
}

}  // namespace QV
