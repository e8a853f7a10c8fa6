#include <png.h>

#include <algorithm>
#include <cstring>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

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

// What a file lacks at its end counts as 0, so that the rows before it come out.
void ReadBytes(png_structp png, png_bytep target, size_t length) {
  auto& data = *static_cast<std::span<const std::byte>*>(png_get_io_ptr(png));
  if (data.empty()) png_error(png, "the file ends early");
  const size_t count = std::min(length, data.size());
  std::memcpy(target, data.data(), count);
  std::memset(target + count, 0, length - count);
  data = data.subspan(count);
}

// Whatever the file's form, its rows come as BGR8 or, when it has transparency, as BGRA8.
void ReadHeader(PngReader& reader) {
  const png_structp png = reader.png;
  png_set_read_fn(png, &reader.data, ReadBytes);
  png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);  // only what the pixels need
  png_set_crc_action(png, PNG_CRC_QUIET_USE, PNG_CRC_QUIET_USE);
  png_set_option(png, PNG_IGNORE_ADLER32, PNG_OPTION_ON);
  png_read_info(png, reader.info);
  png_set_expand(png);
  png_set_scale_16(png);
  png_set_gray_to_rgb(png);
  png_set_bgr(png);
}

void ReadRows(png_structp png, const CPixelBuffer& buffer, int32_t& rowsRead) {
  const int passes = png_set_interlace_handling(png);
  png_start_read_image(png);
  for (int pass = 0; pass < passes; ++pass) {
    for (int32_t y = 0; y < buffer.height; ++y) {
      png_read_row(png, nullptr, buffer.Row(y));  // the whole row, as sharp as it is by now
      if (pass == 0) rowsRead = y + 1;
    }
  }
}

struct Writer {
  LibraryCalls calls;
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, &calls, OnError, OnWarning);
  png_infop info = png ? png_create_info_struct(png) : nullptr;

  ~Writer() { png_destroy_write_struct(&png, &info); }
};

void WriteBytes(png_structp png, png_bytep data, size_t length) {
  auto& bytes = *static_cast<std::vector<std::byte>*>(png_get_io_ptr(png));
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
  png_set_bgr(png);
  for (int32_t y = 0; y < buffer.height; ++y) png_write_row(png, buffer.Row(y));
  png_write_end(png, writer.info);
}

}  // namespace

Result DecodePngImage(CPixelBuffer& buffer, std::span<const std::byte> data) {
  PngReader reader(data);
  if (!reader.info) return QV_E_OUTOFMEMORY;
  if (!reader.calls.Run([&] { ReadHeader(reader); })) return QV_E_FAIL;

  const bool alpha = (png_get_color_type(reader.png, reader.info) & PNG_COLOR_MASK_ALPHA) != 0 ||
                     png_get_valid(reader.png, reader.info, PNG_INFO_tRNS) != 0;
  const Result allocated =
      AllocatePicture(buffer, png_get_image_width(reader.png, reader.info),
                      png_get_image_height(reader.png, reader.info), alpha ? PF_BGRA8 : PF_BGR8);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();

  // A picture that is damaged further down shows what comes before.
  int32_t rowsRead = 0;
  (void)reader.calls.Run([&] { ReadRows(reader.png, buffer, rowsRead); });
  if (rowsRead == 0) return QV_E_FAIL;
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
