/*
 * Checks the values that conversion between pixel formats gives, one pixel at a time, and then
 * conversion of a buffer into itself. Convert builds the source from typed channels and reads the
 * result as the type the caller names, which has to fit the target format. Many expected values
 * pin down a rounding that differs from pair to pair, so a change to a shared formula may break
 * just some of them.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;

template <typename To, typename From>
std::vector<To> Convert(EPixelFormat from, EPixelFormat to, const std::vector<From>& pixel) {
  const CPixelBuffer source = MakePicture<From>(from, 1, 1, pixel);
  CPixelBuffer converted;
  EXPECT_EQ(ConvertPixelBuffer(source, to, converted), QV_S_OK);
  EXPECT_EQ(converted.format, to);
  return ChannelsOf<To>(converted);
}

using Bytes = std::vector<uint8_t>;
using Words = std::vector<uint16_t>;
using Floats = std::vector<float>;

// Grey drops its fraction: 13, 13, 13 gives 12, while white stays 255. The words of PF_GREY16 come
// low byte first, so 0xAB12 keeps 0xAB, in alpha too. A pair without a conversion still reports
// success and leaves zeros, as in the last case.
TEST(PixelConversion, ConvertsBytes) {
  const struct {
    EPixelFormat from, to;
    Bytes source, expected;
  } cases[] = {
      {PF_BGRA8, PF_BGR8, {10, 20, 30, 40}, {10, 20, 30}},
      {PF_BGRA8, PF_RGB8, {10, 20, 30, 40}, {30, 20, 10}},
      {PF_BGR8, PF_BGRA8, {10, 20, 30}, {10, 20, 30, 255}},
      {PF_BGR8, PF_GREY8, {10, 20, 30}, {21}},
      {PF_BGR8, PF_GREY8, {13, 13, 13}, {12}},
      {PF_BGR8, PF_GREY8, {255, 255, 255}, {255}},
      {PF_GREY8, PF_BGRA8, {9}, {9, 9, 9, 255}},
      {PF_GREY8, PF_RGB8, {9}, {9, 9, 9}},
      {PF_RGB8, PF_BGRA8, {10, 20, 30}, {30, 20, 10, 255}},
      {PF_RGB8, PF_GREY8, {30, 20, 10}, {21}},
      {PF_GREY16, PF_BGRA8, {0x12, 0xAB}, {0xAB, 0xAB, 0xAB, 0xAB}},
      {PF_GREY16, PF_GREY8, {0x12, 0xAB}, {0xAB}},
      {PF_RGB565, PF_BGRA8, {0xFF, 0xFF}, {0, 0, 0, 0}},  // nothing converts it
      {PF_BGRA8, PF_GREY8, {255, 255, 255, 255}, {0}},
  };
  for (const auto& [from, to, source, expected] : cases)
    EXPECT_EQ(Convert<uint8_t>(from, to, source), expected) << from << " to " << to;
}

TEST(PixelConversion, ConvertsWordsAndFloats) {
  for (const auto format : {PF_BGRA8, PF_BGR8}) {
    // The fields keep the top 5, 6 and 5 bits: 255 >> 3 is 31, 4 >> 2 is 1 and 8 >> 3 is 1.
    EXPECT_EQ(Convert<uint16_t>(format, PF_RGB565, Bytes{255, 4, 8, 0}), Words{31 | 1 << 5 | 1 << 11});
    EXPECT_EQ(Convert<uint16_t>(format, PF_RGB16, Bytes{1, 2, 255, 0}), (Words{65025, 510, 255}));
    EXPECT_EQ(Convert<float>(format, PF_RGB_FLOAT, Bytes{0, 51, 255, 0}), (Floats{1, 51 / 255.0f, 0}));
  }
  // Coming from colour, the grey 21 is multiplied by 256; coming from PF_GREY8, the factor is 255.
  EXPECT_EQ(Convert<uint16_t>(PF_BGR8, PF_GREY16, Bytes{10, 20, 30}), Words{5376});
  EXPECT_EQ(Convert<uint16_t>(PF_GREY8, PF_GREY16, Bytes{255}), Words{65025});
  for (int grey = 0; grey < 256; ++grey) {
    // Grey 0 gives 16383 and 255 gives 48896. The largest product, 255 * 255 * 32768, still fits
    // in an int.
    const auto biased = static_cast<uint16_t>(std::floor(grey * 255 * 32768 / 65535.0 + 16383 + 0.5));
    EXPECT_EQ(Convert<uint16_t>(PF_GREY8, PF_GREY16_BIASED, Bytes{uint8_t(grey)}), Words{biased}) << grey;
  }

  EXPECT_EQ(Convert<uint8_t>(PF_RGB_FLOAT, PF_BGRA8, Floats{1.5f, 0.5f, -1}), (Bytes{0, 128, 255, 255}));
  // Not-a-number becomes 0 and infinity is clamped. The last value lies just under half a step,
  // where adding 0.5 in float would round up to 1.
  EXPECT_EQ(Convert<uint8_t>(PF_RGB_FLOAT, PF_RGB8, Floats{NAN, INFINITY, 0.49999997f / 255}),
            (Bytes{0, 255, 0}));
  EXPECT_EQ(Convert<uint8_t>(PF_RGB16, PF_BGR8, Words{0x1234, 0x5678, 0x9ABC}), (Bytes{0x9A, 0x56, 0x12}));
  EXPECT_EQ(Convert<uint8_t>(PF_RGB16, PF_GREY8, Words{65535, 65535, 65535}), Bytes{255});
  EXPECT_EQ(Convert<uint8_t>(PF_RGB16_BIASED, PF_RGB8, Words{0, 32767, 65535}), (Bytes{0, 128, 255}));
  // The biased range starts at 16383 and spans 32768: 16384 is one step, 65535 / 32768, rounded to
  // 2, and 49151 is full.
  EXPECT_EQ(Convert<uint16_t>(PF_RGB16_BIASED, PF_RGB16, Words{16383, 16384, 49151}), (Words{0, 2, 65535}));
  const Words codes{16383, 16384, 49151, 49152};
  const Bytes greys{0, 0, 255, 255};
  for (size_t i = 0; i < codes.size(); ++i)
    EXPECT_EQ(Convert<uint8_t>(PF_GREY16_BIASED, PF_GREY8, Words{codes[i]}), Bytes{greys[i]});
}

TEST(PixelConversion, ConvertsInPlaceOrNotAtAll) {
  CPixelBuffer buffer = MakePicture(PF_BGR8, 3, 2, Bytes(18, 13), PS_BLOCK);
  buffer.dpiX = 300;
  // The same format is no work, and an unknown one is refused; the grey values below show that the
  // pixels survived both calls.
  EXPECT_EQ(ConvertPixelBuffer(buffer, PF_BGR8, buffer), QV_S_FALSE);
  EXPECT_EQ(ConvertPixelBuffer(buffer, 13, buffer), QV_E_INVALIDARG);
  ASSERT_EQ(ConvertPixelBuffer(buffer, PF_GREY8, buffer), QV_S_OK);
  EXPECT_EQ(ChannelsOf(buffer), Bytes(6, 12));
  EXPECT_EQ(buffer.storage, PS_BLOCK);
  EXPECT_EQ(buffer.dpiX, 300);

  CPixelBuffer empty;
  EXPECT_EQ(ConvertPixelBuffer(empty, PF_GREY8, buffer), QV_E_INVALIDARG);
}

}  // namespace
}  // namespace QV
