/*
 * Reads and writes PNG in memory through libpng. Decoding goes over the data twice: a first reader
 * takes size, resolution and transparency, from which the buffer is allocated, then a fresh one is
 * fed the whole file and collects rows until the end or the first error. Errors leave through
 * OnError and the LibraryCalls object, so parsing and writing run inside its Run. Readers and
 * writers give libpng pointers to their own members and must stay where they are while it works.
 */
#include <png.h>

#include <cstring>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

// An error handler of libpng must not return; Leave ends the surrounding Run, which then yields
// false.
[[noreturn]] void OnError(png_structp png, png_const_charp) {
  static_cast<LibraryCalls*>(png_get_error_ptr(png))->Leave();
}

void OnWarning(png_structp, png_const_charp) {}

struct PngReader {
  LibraryCalls calls;
  png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, &calls, OnError, OnWarning);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  std::span<const std::byte> data;

  explicit PngReader(std::span<const std::byte> data) : data(data) {}
  ~PngReader() { png_destroy_read_struct(&png, &info, nullptr); }
};

void ReadBytes(png_structp png, png_bytep target, size_t length) {
  auto& data = *static_cast<std::span<const std::byte>*>(png_get_io_ptr(png));
  if (data.size() < length) png_error(png, "the file ends early");
  std::memcpy(target, data.data(), length);
  data = data.subspan(length);
}

// Only what the pixels and their resolution need is read, and no checksums.
void Configure(png_structp png) {
  // A count of -1 also covers the optional chunks that libpng knows, pHYs among them, so pHYs has
  // to be given back afterwards. Transparency in tRNS is still read.
  png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
  png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_AS_DEFAULT, reinterpret_cast<png_const_bytep>("pHYs"), 1);
  png_set_crc_action(png, PNG_CRC_QUIET_USE, PNG_CRC_QUIET_USE);
}

Result ReadInfo(PngReader& reader) {
  // This covers both failures, as info is null as well when png could not be created.
  if (!reader.info) return QV_E_OUTOFMEMORY;
  const bool read = reader.calls.Run([&] {
    Configure(reader.png);
    png_set_read_fn(reader.png, &reader.data, ReadBytes);
    png_read_info(reader.png, reader.info);
  });
  return read ? QV_S_OK : QV_E_FAIL;
}

void ReadPngResolution(const PngReader& reader, CPixelBuffer& buffer) {
  png_uint_32 x = 0, y = 0;
  int unit = PNG_RESOLUTION_UNKNOWN;
  png_get_pHYs(reader.png, reader.info, &x, &y, &unit);
  // 3780 dots a metre are passed on as 37.8 a centimetre. Without a pHYs chunk the unit stays
  // unknown.
  buffer.dpiX = unit == PNG_RESOLUTION_METER ? DotsPerCentimetreToInch(x / 100.0) : UNKNOWN_DPI;
  buffer.dpiY = unit == PNG_RESOLUTION_METER ? DotsPerCentimetreToInch(y / 100.0) : UNKNOWN_DPI;
}

// Takes the rows as the library finds them. Read this way it stops at the last row; asked for each row, it
// would inflate all that follows, which can be a thousand times the file.
struct PngRows {
  const CPixelBuffer& buffer;
  int32_t read = 0;

  static PngRows& Of(png_structp png) { return *static_cast<PngRows*>(png_get_progressive_ptr(png)); }

  // Whatever the file's form, its rows come as BGR8 or, when it has transparency, as BGRA8.
  static void Start(png_structp png, png_infop info) {
    png_set_expand(png);
    png_set_scale_16(png);
    png_set_gray_to_rgb(png);
    png_set_bgr(png);
    png_set_interlace_handling(png);
    png_read_update_info(png, info);
    const CPixelBuffer& buffer = Of(png).buffer;
    // The buffer was allocated from what the first reader saw. Rows of another length would not
    // fit when they are combined: 100 pixels take 300 bytes as BGR8 but 400 as BGRA8.
    if (png_get_rowbytes(png, info) != size_t(buffer.width) * size_t(buffer.bytesPerPixel))
      png_error(png, "other rows");
  }

  static void Take(png_structp png, png_bytep row, png_uint_32 number, int pass) {
    PngRows& rows = Of(png);
    const auto y = static_cast<int32_t>(number);
    // In an interlaced picture row is null where a pass brings nothing new.
    if (!row || y >= rows.buffer.height) return;
    png_progressive_combine_row(png, rows.buffer.Row(y), row);  // the whole row, as sharp as it is by now
    // Only the first pass counts; later passes go over the same rows again to sharpen them.
    if (pass == 0) rows.read = y + 1;
  }
};

// Where the last byte of the compressed rows stands: the end of their checksum.
size_t FindEndOfRows(std::span<const std::byte> data) {
  size_t end = 0;
  // A chunk is 4 bytes of length, 4 of name, the data and 4 of checksum, hence 12 + length. For an
  // IDAT chunk at 33 with 100 bytes of data, the last of them is at 33 + 8 + 100 - 1 = 140. A
  // broken length may point past the file, which ends the loop, and the result is clamped below.
  for (size_t chunk = 8, length = 0; chunk + 8 < data.size(); chunk += 12 + length) {
    length = png_get_uint_32(reinterpret_cast<png_const_bytep>(&data[chunk]));
    if (length > 0 && std::memcmp(&data[chunk + 4], "IDAT", 4) == 0) end = chunk + 8 + length - 1;
  }
  return std::min(end, data.size());
}

int32_t ReadPngRows(std::span<const std::byte> data, const CPixelBuffer& buffer) {
  PngReader reader(data);
  PngRows rows{buffer};
  if (!reader.info) return 0;
  (void)reader.calls.Run([&] {
    Configure(reader.png);
    png_set_progressive_read_fn(reader.png, &rows, PngRows::Start, PngRows::Take, nullptr);
    // The library drops the last row if it meets a wrong checksum in the same call.
    const auto bytes = reinterpret_cast<png_bytep>(const_cast<std::byte*>(data.data()));
    const size_t end = FindEndOfRows(data);
    // With end at 140 this call gets bytes 0 to 139, and the next one begins with byte 140.
    png_process_data(reader.png, reader.info, bytes, end);
    png_process_data(reader.png, reader.info, bytes + end, data.size() - end);
  });
  return rows.read;
}

struct Writer {
  LibraryCalls calls;
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, &calls, OnError, OnWarning);
  png_infop info = png ? png_create_info_struct(png) : nullptr;

  ~Writer() { png_destroy_write_struct(&png, &info); }
};

void WriteBytes(png_structp png, png_bytep data, size_t length) {
  auto& bytes = *static_cast<std::vector<std::byte>*>(png_get_io_ptr(png));
  // The failure surfaces in EncodePngImage as QV_E_FILEIO.
  if (!AppendBytes(bytes, data, length)) png_error(png, "out of memory");
}

void WritePicture(Writer& writer, const CPixelBuffer& buffer, std::vector<std::byte>& bytes) {
  const png_structp png = writer.png;
  png_set_write_fn(png, &bytes, WriteBytes, nullptr);
  png_set_IHDR(png, writer.info, static_cast<png_uint_32>(buffer.width),
               static_cast<png_uint_32>(buffer.height), 8,
               buffer.format == PF_BGRA8 ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  png_write_info(png, writer.info);
  // Rows are blue first in the buffer and red first in the file. Whatever is not PF_BGRA8 was
  // declared above as three bytes a pixel, so the caller must bring PF_BGR8 otherwise.
  png_set_bgr(png);
  for (int32_t y = 0; y < buffer.height; ++y) png_write_row(png, buffer.Row(y));
  png_write_end(png, writer.info);
}

}  // namespace

Result ReadPngHeader(std::span<const std::byte> data, PictureHeader& header) {
  PngReader reader(data);
  if (const Result result = ReadInfo(reader); result.Failed()) return result;
  header = {png_get_image_width(reader.png, reader.info), png_get_image_height(reader.png, reader.info)};
  // This is the row length of the file's own form, since no conversion is set: 1000 pixels of
  // 8-bit RGB give 3000, and so 200 + 4 * 3000 = 12200 nanoseconds a row.
  const double rowBytes = png_get_rowbytes(reader.png, reader.info);
  header.AddForEachPixel(4, png_get_interlace_type(reader.png, reader.info) == PNG_INTERLACE_NONE ? 5 : 15);
  header.bytes += 24.0 * header.width;
  header.nanoseconds += (200 + 4 * rowBytes) * header.height;
  return QV_S_OK;
}

Result DecodePngImage(CPixelBuffer& buffer, std::span<const std::byte> data) {
  PngReader reader(data);
  if (const Result result = ReadInfo(reader); result.Failed()) return result;
  ReadPngResolution(reader, buffer);

  const bool alpha = (png_get_color_type(reader.png, reader.info) & PNG_COLOR_MASK_ALPHA) != 0 ||
                     png_get_valid(reader.png, reader.info, PNG_INFO_tRNS) != 0;
  const Result allocated =
      AllocatePicture(buffer, png_get_image_width(reader.png, reader.info),
                      png_get_image_height(reader.png, reader.info), alpha ? PF_BGRA8 : PF_BGR8);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();

  // A picture that is damaged further down shows what comes before.
  const int32_t rowsRead = ReadPngRows(data, buffer);
  if (rowsRead == 0) return QV_E_FAIL;
  // Missing rows become zero: black, or transparent where there is alpha. When all rows came, the
  // length is 0.
  std::memset(buffer.Row(rowsRead), 0, size_t(buffer.height - rowsRead) * size_t(buffer.stride));
  return QV_S_OK;
}

Result EncodePngImage(const CPixelBuffer& buffer, std::vector<std::byte>& bytes) {
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  Writer writer;
  if (!writer.info) return QV_E_OUTOFMEMORY;
  return writer.calls.Run([&] { WritePicture(writer, buffer, bytes); }) ? QV_S_OK : QV_E_FILEIO;
}

}  // namespace QV
