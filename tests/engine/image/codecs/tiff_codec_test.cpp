/*
 * Builds small TIFF files in memory, decodes them with DecodeImageData and compares format and
 * channels with values worked out by hand. A case is a map of tags plus raw samples; MakeTiff adds
 * the places and sizes of the blocks and lays out the file. RGB samples start with red in the
 * files, while the expected pixels start with blue.
 */
#include <gtest/gtest.h>

#include <map>

#include "engine/image/codecs/image_codec.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Pixels = std::vector<uint8_t>;

enum Tag : uint16_t {
  WIDTH = 256,
  HEIGHT = 257,
  BITS = 258,
  PHOTOMETRIC = 262,
  STRIP_OFFSETS = 273,
  ORIENTATION = 274,
  SAMPLES = 277,
  ROWS_PER_STRIP = 278,
  STRIP_SIZES = 279,
  PLANES = 284,
  COLOURS = 320,
  TILE_WIDTH = 322,
  TILE_HEIGHT = 323,
  TILE_OFFSETS = 324,
  TILE_SIZES = 325,
  EXTRA_SAMPLES = 338,
  SAMPLE_FORMAT = 339,
};
using Tags = std::map<uint16_t, std::vector<uint16_t>>;

// A file whose blocks, as many as the offsets' tag has values, lie one after the other.
Bytes MakeTiff(Tags tags, Bytes pixels) {
  const bool tiled = tags.contains(TILE_WIDTH);
  // This has to come before the directory is measured, since operator[] may add the tag. The
  // reference stays good when the sizes are added below, because a std::map doesn't move its
  // elements. The map also yields the tags in ascending order, as TIFF demands.
  auto& offsets = tags[tiled ? TILE_OFFSETS : STRIP_OFFSETS];
  if (offsets.empty()) offsets.resize(1);
  const size_t blocks = offsets.size(), blockSize = pixels.size() / blocks;
  tags[tiled ? TILE_SIZES : STRIP_SIZES].assign(blocks, uint16_t(blockSize));

  // Header, tag count, 12 bytes a tag and the link to a next directory: six tags end at 8 + 2 + 72
  // + 4 = 86. Lists of more than two values follow, then the blocks. Offsets and sizes are cut to
  // 16 bits, so a file has to stay below 64 KB.
  uint32_t end = uint32_t(8 + 2 + 12 * tags.size() + 4);
  for (const auto& [tag, values] : tags) end += values.size() > 2 ? uint32_t(2 * values.size()) : 0;
  for (size_t i = 0; i < blocks; ++i) offsets[i] = uint16_t(end + i * blockSize);

  ByteWriter file, more;
  file.Text("II") << uint16_t{42} << uint32_t{8} << uint16_t(tags.size());
  for (const auto& [tag, values] : tags) {
    file << tag << uint16_t{3} << uint32_t(values.size());
    if (values.size() > 2) {
      file << uint32_t(8 + 2 + 12 * tags.size() + 4 + more.bytes.size());
      for (const uint16_t value : values) more << value;
    } else {
      // One or two 16-bit values lie in the entry itself, padded to four bytes, so no tag may come
      // with an empty list.
      file << values[0] << (values.size() > 1 ? values[1] : uint16_t{0});
    }
  }
  file << uint32_t{0} << more.bytes << pixels;
  return file.bytes;
}

template <typename Sample>
Bytes Samples(const std::vector<Sample>& samples) {
  ByteWriter bytes;
  for (const Sample sample : samples) bytes << sample;
  return bytes.bytes;
}

TEST(TiffCodec, ReadsEveryKindOfPixels) {
  // All 16 reds come first, then the greens, then the blues. The sample 0x12 holds colours 1 and
  // 2, so BGR gives 0, 0, 255 and 0, 128, 0.
  std::vector<uint16_t> palette(48);
  palette[1] = 0xFF00;       // red of colour 1
  palette[16 + 2] = 0x8000;  // green of colour 2
  // Where white is zero, 1 becomes 255 - 1 = 254. Without BITS a sample has one bit: 0x40 begins
  // with the bits 0 and 1, which are then white and black. Of the floats, -1 gives the lowest grey
  // and 1 the highest, 0xFFFF.
  const struct {
    const char* what;
    Tags tags;
    Bytes samples;
    EPixelFormat format;
    Pixels expected;
  } cases[] = {
      {"grey", {{BITS, {8}}, {PHOTOMETRIC, {1}}}, Samples<uint8_t>({1, 200}), PF_GREY8, {1, 200}},
      {"white is zero", {{BITS, {8}}, {PHOTOMETRIC, {0}}}, Samples<uint8_t>({1, 200}), PF_GREY8, {254, 55}},
      {"1 bit, white is zero", {{PHOTOMETRIC, {0}}}, Samples<uint8_t>({0x40}), PF_GREY8, {255, 0}},
      {"16 bits",
       {{BITS, {16}}, {PHOTOMETRIC, {1}}},
       Samples<uint16_t>({1, 0xABCD}),
       PF_GREY16,
       {1, 0, 0xCD, 0xAB}},
      {"32-bit floats",
       {{BITS, {32}}, {PHOTOMETRIC, {1}}, {SAMPLE_FORMAT, {3}}},
       Samples<float>({-1, 1}),
       PF_GREY16,
       {0, 0, 255, 255}},
      {"palette of 4 bits",
       {{BITS, {4}}, {PHOTOMETRIC, {3}}, {COLOURS, palette}},
       Samples<uint8_t>({0x12}),
       PF_BGR8,
       {0, 0, 255, 0, 128, 0}},
      {"colours",
       {{BITS, {8, 8, 8}}, {PHOTOMETRIC, {2}}, {SAMPLES, {3}}},
       Samples<uint8_t>({1, 2, 3, 4, 5, 6}),
       PF_BGR8,
       {3, 2, 1, 6, 5, 4}},
      {"planes",
       {{BITS, {8, 8, 8}}, {PHOTOMETRIC, {2}}, {SAMPLES, {3}}, {PLANES, {2}}, {STRIP_OFFSETS, {0, 0, 0}}},
       Samples<uint8_t>({1, 4, 2, 5, 3, 6}),
       PF_BGR8,
       {3, 2, 1, 6, 5, 4}},
      {"alpha of its own",
       {{BITS, {8, 8, 8, 8}}, {PHOTOMETRIC, {2}}, {SAMPLES, {4}}, {EXTRA_SAMPLES, {2}}},
       Samples<uint8_t>({10, 20, 30, 0, 40, 50, 60, 128}),
       PF_BGRA8,
       {30, 20, 10, 0, 60, 50, 40, 128}},
      {"CMYK",
       {{BITS, {8, 8, 8, 8}}, {PHOTOMETRIC, {5}}, {SAMPLES, {4}}},
       Samples<uint8_t>({0, 255, 0, 0, 0, 0, 0, 255}),
       PF_BGR8,
       {255, 0, 255, 0, 0, 0}},
      {"more samples than have a meaning",
       {{BITS, {8, 8, 8, 8, 8}}, {PHOTOMETRIC, {2}}, {SAMPLES, {5}}, {EXTRA_SAMPLES, {0, 0}}},
       Samples<uint8_t>({1, 2, 3, 255, 9, 4, 5, 6, 255, 9}),
       PF_BGRA8,
       {3, 2, 1, 255, 6, 5, 4, 255}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Tags tags = c.tags;
    tags[WIDTH] = {2};
    tags[HEIGHT] = {1};
    CPixelBuffer buffer;
    ASSERT_EQ(DecodeImageData(buffer, IFF_TIF, MakeTiff(tags, c.samples)), QV_S_OK);
    EXPECT_EQ(buffer.format, c.format);
    EXPECT_EQ(ChannelsOf(buffer), c.expected);
    // No case has a resolution tag, so this value is the decoder's own default.
    EXPECT_EQ(buffer.dpiX, 11811);
  }
}

TEST(TiffCodec, KeepsColoursStraightInEveryOrientation) {
  // As given, mirrored, turned by 180 degrees and upside down. Orientations 5 to 8 are expected to
  // look like 1 to 4, without rows and columns changing places. All four channels of a pixel are
  // equal, so alpha is as low as the colour: multiplied by it, 10 would shrink to 10 * 10 / 255 =
  // 0.
  const Pixels order[] = {{10, 20, 30, 40}, {20, 10, 40, 30}, {40, 30, 20, 10}, {30, 40, 10, 20}};
  for (uint16_t orientation = 1; orientation <= 8; ++orientation) {
    const Tags tags{{WIDTH, {2}},   {HEIGHT, {2}},        {BITS, {8, 8, 8, 8}},        {PHOTOMETRIC, {2}},
                    {SAMPLES, {4}}, {EXTRA_SAMPLES, {2}}, {ORIENTATION, {orientation}}};
    CPixelBuffer buffer;
    ASSERT_EQ(
        DecodeImageData(buffer, IFF_TIF,
                        MakeTiff(tags, Samples<uint32_t>({0x0A0A0A0A, 0x14141414, 0x1E1E1E1E, 0x28282828}))),
        QV_S_OK);
    Pixels expected;
    for (const uint8_t value : order[(orientation - 1) % 4]) expected.insert(expected.end(), 4, value);
    EXPECT_EQ(ChannelsOf(buffer), expected) << orientation;
  }
}

TEST(TiffCodec, ReadsTiles) {
  Bytes tiles(2 * 256 * 3);  // two of 16 x 16
  // A tile has 768 bytes, a multiple of 3, so i % 3 is the channel in both: 0, 1, 2 in the first
  // and 100, 101, 102 in the second. At a width of 17 the last pixel is the sole one from the
  // second tile.
  for (size_t i = 0; i < tiles.size(); ++i) tiles[i] = std::byte(i / 768 * 100 + i % 3);
  CPixelBuffer buffer;
  ASSERT_EQ(DecodeImageData(buffer, IFF_TIF,
                            MakeTiff({{WIDTH, {17}},
                                      {HEIGHT, {1}},
                                      {BITS, {8, 8, 8}},
                                      {PHOTOMETRIC, {2}},
                                      {SAMPLES, {3}},
                                      {TILE_WIDTH, {16}},
                                      {TILE_HEIGHT, {16}},
                                      {TILE_OFFSETS, {0, 0}}},
                                     tiles)),
            QV_S_OK);
  const Pixels pixels = ChannelsOf(buffer);
  EXPECT_EQ(Pixels(pixels.end() - 6, pixels.end()), Pixels({2, 1, 0, 102, 101, 100}));
}

// One byte is enough for two grey pixels of 2 bits, so the depth alone is what gets refused.
TEST(TiffCodec, RefusesDepthsThatItDoesNotKnow) {
  CPixelBuffer buffer;
  EXPECT_EQ(
      DecodeImageData(buffer, IFF_TIF,
                      MakeTiff({{WIDTH, {2}}, {HEIGHT, {1}}, {BITS, {2}}, {PHOTOMETRIC, {1}}}, Bytes(1))),
      QV_E_BADFORMAT);
}

}  // namespace
}  // namespace QV
