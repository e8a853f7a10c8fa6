#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "libs/aacenc/noiseless.h"
#include "libs/aacenc/stream_format.h"
#include "libs/aacenc/transform.h"

namespace Sonvex {
namespace {

TEST(Mdct, FollowsItsFormula) {
  std::minstd_rand random(1);
  std::uniform_int_distribution<int> anySample(-32768, 32767);
  std::array<int16_t, WINDOW_SAMPLES> samples;
  for (int16_t& sample : samples) sample = static_cast<int16_t>(anySample(random));
  std::array<int32_t, FRAME_LINES> lines;
  Mdct().Run(samples, lines);

  for (int line : {0, 1, 2, 511, 512, 777, 1022, 1023}) {
    double sum = 0;
    for (int i = 0; i < WINDOW_SAMPLES; ++i) {
      sum += 2 * samples[i] * std::sin(std::numbers::pi * (i + 0.5) / WINDOW_SAMPLES) *
             std::cos(std::numbers::pi / FRAME_LINES * (i + 0.5 + FRAME_LINES / 2) * (line + 0.5));
    }
    EXPECT_NEAR(lines[line], sum, 150) << line;  // the window's output is rounded to whole steps
  }
}

TEST(WriteSections, EndsARunOfTheLongestLengthWithZero) {
  ChannelStream channel;
  for (int band = 0; band < CODED_BANDS; ++band) channel.codes[band] = {band < 31 ? 0 : 5, 0};
  std::array<uint8_t, 4> bytes;
  BitWriter writer(bytes);
  WriteSections(writer, channel);
  // 0000 11111 00000, 0101 01001
  EXPECT_EQ(writer.Position(), 23);
  EXPECT_EQ(bytes[0] << 16 | bytes[1] << 8 | bytes[2], 0b000011111000000101010010);
}

TEST(WriteFill, TakesAllButUpToSixBits) {
  for (int bits = 0; bits < 6000; ++bits) {
    std::array<uint8_t, 1000> bytes;
    BitWriter writer(bytes);
    WriteFill(writer, bits);
    EXPECT_LE(writer.Position(), bits);
    EXPECT_GE(writer.Position(), bits - 6);
    if (bits != 135) continue;
    EXPECT_EQ(writer.Position(), 135);
    EXPECT_EQ(bytes[0] << 8 | bytes[1], 0b1101111000000010);  // a count of 15, then the escape byte 1
  }
}

TEST(BitWriter, CountsOnPastItsEnd) {
  std::array<uint8_t, 3> bytes{1, 2, 3};
  BitWriter writer({bytes.data(), 2});
  writer.PutBits(0xABCDE, 18);
  EXPECT_TRUE(writer.Overflowed());
  EXPECT_EQ(writer.Position(), 18);
  EXPECT_EQ(bytes, (std::array<uint8_t, 3>{0xAF, 0x37, 3}));
}

}  // namespace
}  // namespace Sonvex
