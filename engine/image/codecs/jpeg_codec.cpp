/*
 * Reads the size and decoding cost of JPEG data, decodes it into a pixel buffer, and encodes a
 * buffer as JPEG, all through libjpeg. The library reports a fatal error through a handler that
 * must not return, so the calls that can fail run inside LibraryCalls::Run; JpegErrorExit leaves
 * that run, which then answers false. Decompressor and Compressor own the library's state and
 * stand outside the run, so their destructors release it on either way out. Decoding reads the
 * header, allocates the buffer to match, and then fetches the rows.
 */
#include <cstdio>
// The library's header needs the one above.
#include <jpeglib.h>

#include <string_view>

#include "engine/image/codecs/codec_support.h"
#include "engine/image/codecs/codecs.h"

namespace QV {

namespace {

// A progressive file can make the library go over the whole picture again for a few bytes.
constexpr int MOST_SCANS = 200;

[[noreturn]] void JpegErrorExit(j_common_ptr info);

// The library's messages go nowhere: the standard error stream is the host's.
struct JpegErrors : jpeg_error_mgr {
  LibraryCalls calls;

  // jpeg_std_error fills in all the handlers, so the two replaced here have to be set after it.
  JpegErrors() {
    jpeg_std_error(this);
    error_exit = JpegErrorExit;
    output_message = [](j_common_ptr) {};
  }
};

// The cast holds because err points at the JpegErrors inside a Decompressor or Compressor.
void JpegErrorExit(j_common_ptr info) {
  static_cast<JpegErrors*>(info->err)->calls.Leave();
}

// err is set first because creating the library's object already reports through it. The zeroed
// info lets the destructor run even if creation failed early: the library releases nothing while
// its memory manager is null.
struct Decompressor {
  jpeg_decompress_struct info{};
  jpeg_progress_mgr progress{};
  JpegErrors errors;

  Decompressor() { info.err = &errors; }
  ~Decompressor() { jpeg_destroy_decompress(&info); }
};

// The library calls this while it works, so a file is given up during its scan 201 and not after
// all of them.
void LimitScans(j_common_ptr info) {
  if (reinterpret_cast<j_decompress_ptr>(info)->input_scan_number > MOST_SCANS) JpegErrorExit(info);
}

// At the most: the marker of a scan can also stand in a comment or a preview.
double CountScans(std::span<const std::byte> data) {
  const std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
  double scans = 0;
  // Each search starts one byte after the last find; npos ends the loop, also for empty data.
  for (size_t at = 0; (at = text.find("\xFF\xDA", at)) != text.npos; ++at) ++scans;
  return scans;
}

void ReadHeader(Decompressor& decompressor, std::span<const std::byte> data) {
  jpeg_decompress_struct& info = decompressor.info;
  jpeg_create_decompress(&info);
  // Creation zeroes the struct apart from err, so the monitor can't be attached earlier.
  decompressor.progress.progress_monitor = LimitScans;
  info.progress = &decompressor.progress;
  // The library reads these bytes in place; they must stay valid until decoding is over.
  jpeg_mem_src(&info, reinterpret_cast<const unsigned char*>(data.data()), data.size());
  jpeg_read_header(&info, TRUE);
  // The buffers hold blue first. This has to be chosen before decompression starts; grey and CMYK
  // keep the library's default.
  if (info.out_color_space == JCS_RGB) info.out_color_space = JCS_EXT_BGR;
}

void ReadRows(jpeg_decompress_struct& info, const CPixelBuffer& buffer) {
  while (info.output_scanline < info.output_height) {
    JSAMPROW row = buffer.Row(static_cast<int32_t>(info.output_scanline));
    jpeg_read_scanlines(&info, &row, 1);
  }
}

// The samples are those of files from Adobe's programs, in which 255 is no ink.
void ReadCmykRows(jpeg_decompress_struct& info, const CPixelBuffer& buffer) {
  // The row belongs to the library's image pool, so it is released with the picture even when an
  // error leaves the loop.
  const JSAMPARRAY line = info.mem->alloc_sarray(reinterpret_cast<j_common_ptr>(&info), JPOOL_IMAGE,
                                                 info.output_width * info.output_components, 1);
  while (info.output_scanline < info.output_height) {
    uint8_t* pixel = buffer.Row(static_cast<int32_t>(info.output_scanline));
    jpeg_read_scanlines(&info, line, 1);
    const JSAMPLE* cmyk = line[0];
    for (JDIMENSION x = 0; x < info.output_width; ++x, cmyk += 4, pixel += 3) {
      // Cyan dims red, magenta green and yellow blue, hence the reversed index. A cyan of 128 with
      // a black of 200 gives a red of 128 * 200 / 255 = 100.
      for (int ink = 0; ink < 3; ++ink) pixel[2 - ink] = static_cast<uint8_t>(cmyk[ink] * cmyk[3] / 255);
    }
  }
}

// Collects the library's output piece by piece.
struct Destination : jpeg_destination_mgr {
  std::vector<std::byte>& bytes;
  JOCTET piece[16384];

  explicit Destination(std::vector<std::byte>& bytes) : jpeg_destination_mgr{}, bytes(bytes) {
    init_destination = [](j_compress_ptr info) { Of(info).Restart(); };
    // The library calls this when the piece is full, and the whole piece counts. For 40000 bytes
    // it runs twice, and term_destination adds the last 16384 - 9152 = 7232.
    empty_output_buffer = [](j_compress_ptr info) {
      Of(info).Append(info, sizeof(piece));
      Of(info).Restart();
      return boolean{TRUE};
    };
    term_destination = [](j_compress_ptr info) {
      Of(info).Append(info, sizeof(piece) - info->dest->free_in_buffer);
    };
  }
  static Destination& Of(j_compress_ptr info) { return *static_cast<Destination*>(info->dest); }
  void Restart() {
    next_output_byte = piece;
    free_in_buffer = sizeof(piece);
  }
  // A failed append ends the encoding like an error of the library's own. The pieces appended
  // before it stay in the vector.
  void Append(j_compress_ptr info, size_t length) {
    if (!AppendBytes(bytes, piece, length)) JpegErrorExit(reinterpret_cast<j_common_ptr>(info));
  }
};

struct Compressor {
  jpeg_compress_struct info{};
  JpegErrors errors;
  Destination destination;

  explicit Compressor(std::vector<std::byte>& bytes) : destination(bytes) { info.err = &errors; }
  ~Compressor() { jpeg_destroy_compress(&info); }
};

void SetDensity(jpeg_compress_struct& info, const CPixelBuffer& buffer, int unit) {
  // Any other unit keeps what jpeg_set_defaults chose, so this must run after that call.
  if (unit != DENSITY_INCH && unit != DENSITY_CENTIMETRE) return;
  info.density_unit = static_cast<UINT8>(unit);
  info.X_density = static_cast<UINT16>(DotsPerMetreToDensity(buffer.dpiX, unit));
  info.Y_density = static_cast<UINT16>(DotsPerMetreToDensity(buffer.dpiY, unit));
}

void WritePicture(Compressor& compressor, const CPixelBuffer& buffer, int quality, int densityUnit) {
  jpeg_compress_struct& info = compressor.info;
  jpeg_create_compress(&info);
  info.dest = &compressor.destination;
  info.image_width = static_cast<JDIMENSION>(buffer.width);
  info.image_height = static_cast<JDIMENSION>(buffer.height);
  info.input_components = buffer.bytesPerPixel;
  info.in_color_space = buffer.format == PF_GREY8 ? JCS_GRAYSCALE : JCS_EXT_BGR;
  // The defaults depend on in_color_space, which must be set by now, and they would overwrite a
  // density or quality set earlier.
  jpeg_set_defaults(&info);
  SetDensity(info, buffer, densityUnit);
  if (quality >= 0) jpeg_set_quality(&info, quality, TRUE);

  jpeg_start_compress(&info, TRUE);
  while (info.next_scanline < info.image_height) {
    JSAMPROW row = buffer.Row(static_cast<int32_t>(info.next_scanline));
    jpeg_write_scanlines(&info, &row, 1);
  }
  jpeg_finish_compress(&info);
}

}  // namespace

Result ReadJpegHeader(std::span<const std::byte> data, PictureHeader& header) {
  Decompressor decompressor;
  jpeg_decompress_struct& info = decompressor.info;
  if (!decompressor.errors.calls.Run([&] { ReadHeader(decompressor, data); })) return QV_E_BADFORMAT;
  // The assignment also sets both costs back to zero before they are added up.
  header = {info.image_width, info.image_height};
  header.AddForEachPixel(info.num_components == 1 ? 1 : 3, 2 * info.num_components);

  double samples = 0;
  for (const jpeg_component_info& component : std::span(info.comp_info, info.num_components)) {
    // Blocks have 64 samples, and the sampling factors allow for padding at the edges. A grey
    // picture of 800 by 600 has 100 by 75 blocks, counted as 101 * 76 * 64 = 491264 samples.
    samples += double{DCTSIZE2} * (component.width_in_blocks + component.h_samp_factor) *
               (component.height_in_blocks + component.v_samp_factor);
  }
  const bool manyScans = jpeg_has_multiple_scans(&info);
  // With several scans the library keeps the coefficients of the whole picture until the last one;
  // otherwise it needs just a few rows of them.
  if (manyScans) header.bytes += samples * sizeof(JCOEF);
  header.nanoseconds += (manyScans ? CountScans(data) : 1) * (10'000 + samples * (info.arith_code ? 200 : 2));
  return QV_S_OK;
}

Result DecodeJpegImage(CPixelBuffer& buffer, std::span<const std::byte> data) {
  Decompressor decompressor;
  jpeg_decompress_struct& info = decompressor.info;
  LibraryCalls& calls = decompressor.errors.calls;
  if (!calls.Run([&] { ReadHeader(decompressor, data); })) return QV_E_BADFORMAT;

  const bool grey = info.out_color_space == JCS_GRAYSCALE;
  const bool cmyk = info.out_color_space == JCS_CMYK;
  // The library's default for colours that it can't convert is another space, and the row readers
  // have no code for that.
  if (!grey && !cmyk && info.out_color_space != JCS_EXT_BGR) return QV_E_BADFORMAT;
  if (info.density_unit == DENSITY_INCH || info.density_unit == DENSITY_CENTIMETRE) {
    buffer.dpiX = DensityToDotsPerMetre(info.X_density, info.density_unit);
    buffer.dpiY = DensityToDotsPerMetre(info.Y_density, info.density_unit);
  }
  const Result allocated =
      AllocatePicture(buffer, info.image_width, info.image_height, grey ? PF_GREY8 : PF_BGR8);
  if (allocated.Failed()) return allocated;
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();

  // The map is made before the first call of Row and outlives the run. After a failure the buffer
  // keeps the rows decoded so far.
  const bool read = calls.Run([&] {
    jpeg_start_decompress(&info);
    cmyk ? ReadCmykRows(info, buffer) : ReadRows(info, buffer);
    jpeg_finish_decompress(&info);
  });
  return read ? QV_S_OK : QV_E_BADFORMAT;
}

bool HasTooManyScans(std::span<const std::byte> data) {
  CPixelBuffer trial;
  // The count can be too high, so it merely selects the files worth a trial; 200 finds need none.
  // Whatever makes the trial fail then counts as too many scans.
  return CountScans(data) > MOST_SCANS && DecodeJpegImage(trial, data).Failed();
}

Result EncodeJpegImage(const CPixelBuffer& buffer, int quality, int densityUnit,
                       std::vector<std::byte>& bytes) {
  const PixelMap map(buffer);
  if (map.Failed()) return map.GetResult();
  Compressor compressor(bytes);
  const bool written =
      compressor.errors.calls.Run([&] { WritePicture(compressor, buffer, quality, densityUnit); });
  return written ? QV_S_OK : QV_E_BADFORMAT;
}

}  // namespace QV
