// Each codec beside its library, called directly on the same picture.
#include <benchmark/benchmark.h>
#include <gif_lib.h>
#include <jpeglib.h>
#include <png.h>
#include <tiffio.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <random>

#include "engine/image/codecs/image_codec.h"
#include "engine/image/codecs/tiff_memory.h"

namespace QV {
namespace {

// The library loops take their sizes from here and not from the decoded header, which holds
// because every file is made from Picture.
constexpr int WIDTH = 1600, HEIGHT = 1200;

// Soft shapes with a little noise, as in a photograph.
const CPixelBuffer& Picture() {
  // Filled by the first call and shared by all later ones, which return at the check below.
  // Callers get a const reference, so no benchmark can alter what the next one reads.
  static CPixelBuffer picture;
  if (PixelBufferHasData(picture)) return picture;
  if (CreatePixelBuffer(picture, WIDTH, HEIGHT, PF_BGR8).Failed()) std::abort();
  // A fixed seed gives the same picture, and so the same work, in every run.
  std::mt19937 random(1);
  for (int y = 0; y < HEIGHT; ++y) {
    for (int x = 0; x < WIDTH; ++x) {
      uint8_t* pixel = picture.Row(y) + 3 * x;
      const int noise = static_cast<int>(random() % 8);
      // Stays within a byte: at the right edge 1599 * 200 / 1600 is 199, and the noise adds at
      // most 7. All three channels of a pixel share one noise value.
      pixel[0] = static_cast<uint8_t>(x * 200 / WIDTH + noise);
      pixel[1] = static_cast<uint8_t>(y * 200 / HEIGHT + noise);
      // A chessboard of squares 64 pixels wide: at (70, 10) the sum is 1 + 0, which gives 120 plus
      // noise, while at (10, 10) only the noise is left.
      pixel[2] = static_cast<uint8_t>(((x / 64 + y / 64) % 2) * 120 + noise);
    }
  }
  return picture;
}

// Encodes the picture once for each format and keeps the bytes, so a codec and its library decode
// the very same file, and the encoding falls outside their timed loops.
const std::vector<std::byte>& File(EImageFileFormat format) {
  // Indexed by the format itself, so no format beyond IFF_HDR may be asked for.
  static std::vector<std::byte> files[IFF_HDR + 1];
  std::vector<std::byte>& file = files[format];
  // An empty entry means not encoded yet. A failure ends the program, as there would be nothing to
  // decode.
  if (file.empty() && EncodeImageData(Picture(), format, 90, 0, file).Failed()) std::abort();
  return file;
}

void Decode(benchmark::State& state, EImageFileFormat format) {
  const std::vector<std::byte>& file = File(format);
  for (auto _ : state) {
    // New in each pass, so its memory counts, just as the libraries are charged for theirs.
    CPixelBuffer buffer;
    if (DecodeImageData(buffer, format, file).Failed()) state.SkipWithError("not decoded");
  }
}

void Encode(benchmark::State& state, EImageFileFormat format) {
  const CPixelBuffer& picture = Picture();
  for (auto _ : state) {
    std::vector<std::byte> bytes;
    if (EncodeImageData(picture, format, 90, 0, bytes).Failed()) state.SkipWithError("not encoded");
  }
}

// Plain new leaves the 5,760,000 bytes uninitialised. std::make_unique would clear them first, and
// that time would be charged to the library.
std::unique_ptr<uint8_t[]> Pixels() {
  return std::unique_ptr<uint8_t[]>(new uint8_t[3 * WIDTH * HEIGHT]);
}

void DecodeWithLibjpeg(benchmark::State& state) {
  const std::vector<std::byte>& file = File(IFF_JPG);
  for (auto _ : state) {
    const auto pixels = Pixels();
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    // Must be set before the decompressor is created, since creating it can already report an
    // error.
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&info, TRUE);
    jpeg_start_decompress(&info);
    // jpeg_read_scanlines advances output_scanline itself, so the loop needs no counter and each
    // row lands 4800 bytes after the last.
    while (info.output_scanline < info.output_height) {
      JSAMPROW row = pixels.get() + 3 * WIDTH * info.output_scanline;
      jpeg_read_scanlines(&info, &row, 1);
    }
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
  }
}

void EncodeWithLibjpeg(benchmark::State& state) {
  const CPixelBuffer& picture = Picture();
  for (auto _ : state) {
    jpeg_compress_struct info;
    jpeg_error_mgr errors;
    // Null and zero make jpeg_mem_dest allocate the buffer itself and enlarge it as needed.
    unsigned char* bytes = nullptr;
    unsigned long length = 0;
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    jpeg_mem_dest(&info, &bytes, &length);
    info.image_width = WIDTH;
    info.image_height = HEIGHT;
    info.input_components = 3;
    info.in_color_space = JCS_RGB;
    // The defaults depend on the input colour space, so that is set first. The quality follows,
    // because the defaults would overwrite it.
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, 90, TRUE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
      JSAMPROW row = picture.Row(static_cast<int32_t>(info.next_scanline));
      jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    // Destroying the compressor doesn't release the output buffer; that belongs to the caller and
    // came from malloc.
    std::free(bytes);
  }
}

void DecodeWithLibpng(benchmark::State& state) {
  const std::vector<std::byte>& bytes = File(IFF_PNG);
  for (auto _ : state) {
    const auto pixels = Pixels();
    // The callback moves this pointer on as it reads, so each pass needs a fresh one at the start
    // of the file.
    const std::byte* file = bytes.data();
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_read_fn(png, &file, [](png_structp reader, png_bytep target, size_t length) {
      auto& from = *static_cast<const std::byte**>(png_get_io_ptr(reader));
      std::memcpy(target, from, length);
      from += length;
    });
    png_read_info(png, info);
    // png_read_row takes no row number: rows come in the order of the file, and y only chooses
    // where they go.
    for (int y = 0; y < HEIGHT; ++y) png_read_row(png, pixels.get() + 3 * WIDTH * y, nullptr);
    png_destroy_read_struct(&png, &info, nullptr);
  }
}

void EncodeWithLibpng(benchmark::State& state) {
  const CPixelBuffer& picture = Picture();
  for (auto _ : state) {
    // Starts empty and grows with each piece that libpng hands over, so reallocation is part of
    // the time.
    std::vector<png_byte> bytes;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(
        png, &bytes,
        [](png_structp writer, png_bytep data, size_t length) {
          auto& to = *static_cast<std::vector<png_byte>*>(png_get_io_ptr(writer));
          // The data belongs to libpng and is only lent for the call, so it is copied.
          to.insert(to.end(), data, data + length);
        },
        nullptr);
    png_set_IHDR(png, info, WIDTH, HEIGHT, 8, PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    for (int y = 0; y < HEIGHT; ++y) png_write_row(png, picture.Row(y));
    // Writes out what is still held back and the closing chunk; without it the file would be
    // incomplete.
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
  }
}

void DecodeWithLibtiff(benchmark::State& state) {
  const std::vector<std::byte>& bytes = File(IFF_TIF);
  for (auto _ : state) {
    const auto pixels = Pixels();
    // Declared before the handle, so the handle is closed first, while the memory it reads from is
    // still there.
    TiffMemory file(bytes);
    const TiffHandle tiff = file.Open();
    // Goes through the rows in rising order, as compressed rows can't in general be reached at
    // random.
    for (uint32_t y = 0; y < HEIGHT; ++y) {
      TIFFReadScanline(tiff.get(), pixels.get() + 3 * WIDTH * y, y, 0);
    }
  }
}

void DecodeWithGiflib(benchmark::State& state) {
  const std::vector<std::byte>& bytes = File(IFF_GIF);
  for (auto _ : state) {
    const std::byte* file = bytes.data();
    // Captures nothing, so that it converts to the plain function pointer giflib wants. Its
    // position in the file travels through UserData instead.
    const auto read = [](GifFileType* gif, GifByteType* target, int length) {
      auto& from = *static_cast<const std::byte**>(gif->UserData);
      std::memcpy(target, from, static_cast<size_t>(length));
      from += length;
      return length;
    };
    GifFileType* gif = DGifOpen(&file, read, nullptr);
    // Decodes all the images into memory of giflib's own, as palette indices rather than colours,
    // so no pixel array is needed here. DGifCloseFile frees it.
    DGifSlurp(gif);
    DGifCloseFile(gif, nullptr);
  }
}

// Each library stands just before its codec, so that the two figures appear together.
BENCHMARK(DecodeWithLibjpeg)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, Jpeg, IFF_JPG)->Unit(benchmark::kMillisecond);
BENCHMARK(EncodeWithLibjpeg)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Encode, Jpeg, IFF_JPG)->Unit(benchmark::kMillisecond);
BENCHMARK(DecodeWithLibpng)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, Png, IFF_PNG)->Unit(benchmark::kMillisecond);
BENCHMARK(EncodeWithLibpng)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Encode, Png, IFF_PNG)->Unit(benchmark::kMillisecond);
BENCHMARK(DecodeWithLibtiff)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, Tiff, IFF_TIF)->Unit(benchmark::kMillisecond);
BENCHMARK(DecodeWithGiflib)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, Gif, IFF_GIF)->Unit(benchmark::kMillisecond);
// Hdr and Tga have no library beside them, only the codec's own figures.
BENCHMARK_CAPTURE(Decode, Hdr, IFF_HDR)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Encode, Hdr, IFF_HDR)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decode, Tga, IFF_TGA)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Encode, Tga, IFF_TGA)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV

BENCHMARK_MAIN();
