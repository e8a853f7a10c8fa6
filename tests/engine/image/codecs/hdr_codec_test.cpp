/*
 * Checks Radiance pictures byte by byte in both directions. Encode compares the header and hands
 * back the pixel bytes, while Decode joins a header and pixel bytes written by hand, so a test can
 * look at one half of the codec without the other. A pixel is stored as three mantissas with a
 * shared exponent. Rows of a suitable width are packed one channel after the other, and the rest
 * are stored flat.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numeric>

#include "engine/image/codecs/image_codec.h"
#include "tests/engine/core/content.h"
#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Floats = std::vector<float>;
using Packets = std::vector<uint8_t>;

const std::string HEADER = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n";

Packets Encode(const CPixelBuffer& picture) {
  Bytes file;
  EXPECT_EQ(EncodeImageData(picture, IFF_HDR, 100, 0, file), QV_S_OK);
  const std::string header =
      HEADER + "-Y " + std::to_string(picture.height) + " +X " + std::to_string(picture.width) + "\n";
  const auto* text = reinterpret_cast<const char*>(file.data());
  EXPECT_EQ(std::string(text, text + header.size()), header);
  return Packets(text + header.size(), text + file.size());
}

Result Decode(const std::string& header, const Packets& pixels, CPixelBuffer& buffer) {
  ByteWriter file;
  file.Text(header);
  for (const uint8_t byte : pixels) file << byte;
  return DecodeImageData(buffer, IFF_HDR, file.bytes);
}

TEST(HdrCodec, StoresColoursWithOneExponent) {
  const float infinity = std::numeric_limits<float>::infinity();
  // A channel is its mantissa times 2 to the power of the exponent less 136: with 129, a mantissa
  // of 128 is 1 and 64 is 0.5. Negative channels and NaN become 0. With the top exponent, 255, a
  // step is 2^119, so 2^126 takes 128 steps, while 2^127 would take 256 and is held at 255, as
  // infinity is.
  const struct {
    Floats colour;
    Packets stored;
  } cases[] = {
      {{1, 0.5f, 0.25f}, {128, 64, 32, 129}},
      {{0, 0, 0}, {0, 0, 0, 0}},
      {{9e-33f, 0, 0}, {0, 0, 0, 0}},
      {{1, -0.25f, 0}, {128, 0, 0, 129}},
      {{1, std::nanf(""), 0}, {128, 0, 0, 129}},
      {{infinity, 0x1p127f, 0x1p126f}, {255, 255, 128, 255}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Encode(MakePicture<float>(PF_RGB_FLOAT, 1, 1, c.colour)), c.stored);
  }
  CPixelBuffer buffer;
  ASSERT_EQ(Decode(HEADER + "-Y 1 +X 1\n", {128, 64, 32, 129}, buffer), QV_S_OK);
  EXPECT_EQ(ChannelsOf<float>(buffer), Floats({1, 0.5f, 0.25f}));
}

// A grey row, so that every mantissa goes through the same packets.
Packets EncodeMantissas(const std::vector<int>& mantissas) {
  Floats colours;
  // Red stays at 1 and is the largest channel, which fixes the exponent at 129. Green then has
  // steps of 1/128, so the mantissa stored is the number passed in, provided that it does not
  // exceed 128.
  for (const int mantissa : mantissas) colours.insert(colours.end(), {1, mantissa / 128.0f, 0});
  // For 130 pixels the reds take (130 + 126) / 127 = 2 packets of two bytes, so 4 + 4 bytes are
  // dropped and the green packets come first.
  const Packets row = Encode(MakePicture<float>(PF_RGB_FLOAT, int(mantissas.size()), 1, colours));
  // After the mark come the red mantissas, all 128, in runs of at most 127.
  return Packets(row.begin() + 4 + 2 * ptrdiff_t((mantissas.size() + 126) / 127), row.end());
}

TEST(HdrCodec, PacksRows) {
  // Compares just the beginning, because the packets of blue and of the exponents follow the green
  // ones.
  const auto StartsWith = [](const Packets& row, const Packets& start) {
    return std::equal(start.begin(), start.end(), row.begin());
  };
  // A count up to 128 is followed by that many single values; a larger one, less 128, repeats the
  // next byte. So 3 brings 1, 2, 3, and 133 brings five sevens.
  EXPECT_TRUE(StartsWith(EncodeMantissas({1, 2, 3, 7, 7, 7, 7, 7}), {3, 1, 2, 3, 133, 7}));
  EXPECT_TRUE(StartsWith(EncodeMantissas({5, 5, 5, 7, 7, 7, 7, 7}), {131, 5, 133, 7}));  // a short run alone
  EXPECT_TRUE(StartsWith(EncodeMantissas({5, 5, 6, 7, 7, 7, 7, 7}), {3, 5, 5, 6, 133, 7}));  // and not alone
  // Equal values need two runs here: 255 stands for 127, the longest, and 131 for the remaining 3.
  EXPECT_TRUE(StartsWith(EncodeMantissas(std::vector<int>(130, 9)), {255, 9, 131, 9}));
  std::vector<int> changing(200);
  for (int i = 0; i < 200; ++i) changing[i] = i % 128;
  const Packets row = EncodeMantissas(changing);
  EXPECT_EQ(row[0], 128);
  // The first packet takes 1 + 128 bytes, so the next count, 200 - 128 = 72, is at index 129.
  EXPECT_EQ(row[129], 72);
  EXPECT_EQ(Encode(MakePicture<float>(PF_RGB_FLOAT, 7, 1, {})).size(), 28u);  // too narrow for packets
}

TEST(HdrCodec, ReadsBackWhatItWrites) {
  // The widths lie around the limits of the format: packing starts at 8, a run ends at 127 and
  // single values at 128, and 32768 is too wide for a packed row.
  for (const int width : {1, 7, 8, 127, 128, 300, 32768}) {
    Floats colours(size_t(width) * 2 * 3);
    for (size_t i = 0; i < colours.size(); ++i)
      colours[i] = float(i / 3 * i % 11 + 118) / 128;  // one exponent
    const CPixelBuffer picture = MakePicture<float>(PF_RGB_FLOAT, width, 2, colours);
    Bytes file;
    CPixelBuffer first, second;
    ASSERT_EQ(EncodeImageData(picture, IFF_HDR, 100, 0, file), QV_S_OK);
    ASSERT_EQ(DecodeImageData(first, IFF_HDR, file), QV_S_OK);
    const Floats decoded = ChannelsOf<float>(first);
    for (size_t i = 0; i < colours.size(); ++i)
      ASSERT_NEAR(decoded[i], colours[i], 1 / 128.0) << width << " " << i;
    // The first trip may lose up to a step of a mantissa, which is 1/128 at exponent 129. What
    // comes out of it fits the steps exactly, so a second trip must change nothing.
    ASSERT_EQ(EncodeImageData(first, IFF_HDR, 100, 0, file), QV_S_OK);
    ASSERT_EQ(DecodeImageData(second, IFF_HDR, file), QV_S_OK);
    EXPECT_EQ(ChannelsOf<float>(second), decoded);
  }
}

TEST(HdrCodec, ReadsHeadersAndFlatRows) {
  CPixelBuffer buffer;
  const Packets flat(8 * 4, 130);  // no mark of a packed row in front
  const std::string format = "FORMAT=32-bit_rle_rgbe\n";
  EXPECT_EQ(Decode("# made by hand\nGAMMA=2.2\n" + format + "EXPOSURE=1\n\n-Y 1 +X 8\n", flat, buffer),
            QV_S_OK);
  // A mantissa of 130 with the exponent 130 is 130 x 2^-6, or 130 / 64.
  EXPECT_EQ(ChannelsOf<float>(buffer), Floats(24, 130 / 64.0f));

  const Packets cut(flat.begin(), flat.end() - 1);
  EXPECT_EQ(Decode(format + "-Y 1 +X 8\n", cut, buffer), QV_S_OK);  // only the last pixel lacks something
  EXPECT_EQ(Decode(format + "-Y 1 +X 9\n", flat, buffer), QV_E_FILEIO);
  // Refused in turn: a header without the FORMAT line, rows that run from the bottom up, and a
  // line of 128 characters.
  EXPECT_EQ(Decode("#?RADIANCE\n\n-Y 1 +X 8\n", flat, buffer), QV_E_FILEIO);
  EXPECT_EQ(Decode(format + "+Y 1 +X 8\n", flat, buffer), QV_E_FILEIO);
  EXPECT_EQ(Decode(std::string(128, '#') + "\n" + format + "-Y 1 +X 8\n", flat, buffer), QV_E_FILEIO);
  EXPECT_EQ(Decode(format + "-Y -1 +X 8\n", flat, buffer), QV_E_INVALIDARG);
  // The mark of the packed row says 100 pixels, but the header says 99.
  EXPECT_EQ(Decode(format + "-Y 1 +X 99\n", {2, 2, 0, 100, 228, 1}, buffer), QV_E_FILEIO);
  EXPECT_EQ(Decode(format + "-Y 1 +X 8\n", {2, 2, 0, 8, 137, 1}, buffer), QV_E_FILEIO);  // a run over the end
  // A count of 0 brings no values, so it could not take the row any further.
  EXPECT_EQ(Decode(format + "-Y 1 +X 8\n", {2, 2, 0, 8, 0, 1}, buffer), QV_E_FILEIO);
}

}  // namespace
}  // namespace QV
