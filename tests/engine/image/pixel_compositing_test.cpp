/*
 * Checks how one picture is drawn onto another: the mixing of single pixels, the rounding over
 * many alphas, the cutting of the rectangle and the refusals. Draw composes one pixel for the
 * table of hand-made cases, while DividesExactly works out its expected bytes with its own integer
 * formula. Weights are a value plus one out of 256, so 255 counts as full and 0 still counts as
 * 1/256.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "tests/engine/image/pictures.h"

namespace QV {
namespace {

using namespace Testing;
using Bytes = std::vector<uint8_t>;

Bytes Draw(EPixelFormat to, const Bytes& target, EPixelFormat from, const Bytes& source, uint8_t opacity) {
  CPixelBuffer canvas = MakePicture(to, 1, 1, target);
  const CPixelBuffer picture = MakePicture(from, 1, 1, source);
  EXPECT_EQ(CompositePixelBuffer(canvas, 0, 0, picture, 0, 0, 1, 1, opacity), QV_S_OK);
  return ChannelsOf(canvas);
}

// With source alpha 127 at full opacity the weight is 128/256, so 200 over an opaque 0 gives 100.
// A source without alpha replaces the colour of a PF_BGRA8 target and writes the opacity as its
// alpha. Between two PF_BGR8 pictures opacity 0 still has weight 1: (0 * 1 + 5 * 255) / 256 is 4,
// not 5. The PF_RGB16 case lists the low byte first: half of 0xFF00 is 0x7F80, thus 128, 127.
TEST(PixelCompositing, MixesByOpacityAndAlpha) {
  const struct {
    EPixelFormat to;
    Bytes target;
    EPixelFormat from;
    Bytes source;
    uint8_t opacity;
    Bytes expected;
  } cases[] = {
      {PF_BGRA8, {1, 2, 3, 77}, PF_BGRA8, {10, 20, 30, 255}, 255, {10, 20, 30, 255}},
      {PF_BGRA8, {1, 2, 3, 77}, PF_BGRA8, {10, 20, 30, 0}, 255, {1, 2, 3, 77}},
      {PF_BGRA8, {1, 2, 3, 77}, PF_BGRA8, {10, 20, 30, 128}, 0, {1, 2, 3, 77}},
      {PF_BGRA8, {0, 0, 0, 255}, PF_BGRA8, {200, 200, 200, 127}, 255, {100, 100, 100, 255}},
      {PF_BGRA8, {1, 2, 3, 77}, PF_BGR8, {10, 20, 30}, 90, {10, 20, 30, 90}},
      {PF_BGR8, {0, 255, 9}, PF_BGR8, {255, 0, 9}, 127, {127, 127, 9}},
      {PF_BGR8, {5, 5, 5}, PF_BGR8, {0, 5, 9}, 0, {4, 5, 5}},
      {PF_BGR8, {1, 2, 3}, PF_BGRA8, {10, 20, 30, 0}, 255, {1, 2, 3}},
      {PF_BGR8, {1, 2, 3}, PF_BGRA8, {10, 20, 30, 255}, 255, {10, 20, 30}},
      {PF_BGR8, {0, 0, 0}, PF_BGRA8, {100, 200, 255, 127}, 255, {50, 100, 127}},
      {PF_RGB16, {0, 0, 0, 255, 0, 0}, PF_RGB16, {0, 255, 0, 0, 0, 0}, 127, {128, 127, 128, 127, 0, 0}},
  };
  for (const auto& [to, target, from, source, opacity, expected] : cases)
    EXPECT_EQ(Draw(to, target, from, source, opacity), expected) << from << " onto " << to;
}

// All pairs of alphas and opacities that matter, against the formula in whole numbers.
TEST(PixelCompositing, DividesExactly) {
  constexpr int values[] = {0, 1, 2, 3, 63, 127, 128, 200, 253, 254, 255};
  for (const int opacity : {0, 1, 100, 254, 255}) {
    Bytes sources, targets, expected;
    for (int sourceAlpha = 0; sourceAlpha < 256; ++sourceAlpha) {
      for (int targetAlpha = 0; targetAlpha < 256; targetAlpha += 5) {
        // The divisions must stay in this order, since each one drops its fraction. For source
        // alpha 127, opacity 100 and target alpha 100, above is 12928 / 256 = 50, below is 101 and
        // both is 50 + 101 - 19 = 132, stored as alpha 131. As below is at least 1, both is never
        // 0.
        const int above = (sourceAlpha + 1) * (opacity + 1) / 256, below = targetAlpha + 1;
        const int both = above + below - above * below / 256;
        for (size_t i = 0; i < std::size(values) - 2; ++i) {
          for (size_t channel = i; channel < i + 3; ++channel) {
            // Upper values rise while lower ones fall, so the pairs run from 0 over 255 to 255
            // over 0.
            const int upper = values[channel], lower = values[std::size(values) - 1 - channel];
            const int mixed = (upper * above + lower * below - lower * below * above / 256) / both;
            sources.push_back(uint8_t(upper));
            targets.push_back(uint8_t(lower));
            // A source alpha of 0 leaves the target pixel as it is, without the rounding of the
            // formula.
            expected.push_back(uint8_t(sourceAlpha ? std::clamp(mixed, 0, 255) : lower));
          }
          sources.push_back(uint8_t(sourceAlpha));
          targets.push_back(uint8_t(targetAlpha));
          expected.push_back(uint8_t(sourceAlpha ? std::clamp(both - 1, 0, 255) : targetAlpha));
        }
      }
    }
    const auto pixels = static_cast<int32_t>(sources.size() / 4);
    CPixelBuffer canvas = MakePicture(PF_BGRA8, pixels, 1, targets);
    const CPixelBuffer picture = MakePicture(PF_BGRA8, pixels, 1, sources);
    ASSERT_EQ(CompositePixelBuffer(canvas, 0, 0, picture, 0, 0, pixels, 1, uint8_t(opacity)), QV_S_OK);
    EXPECT_EQ(ChannelsOf(canvas), expected) << opacity;
  }
}

// Cutting one picture moves the start in the other: x = -1 skips the first source pixel and gives
// 2, 3, while sourceX = -1 shifts the target from 1 to 2. A rectangle that ends at the left edge
// (x = -3) succeeds and draws nothing, but one that starts at the right edge (x = 4) is refused.
// The extreme values would overflow 32 bits if they were negated or added carelessly.
TEST(PixelCompositing, CutsTheRectangleToBothPictures) {
  constexpr int32_t most = std::numeric_limits<int32_t>::max(), least = std::numeric_limits<int32_t>::min();
  const CPixelBuffer source = MakePicture(PF_BGR8, 3, 1, {1, 1, 1, 2, 2, 2, 3, 3, 3}, PS_BLOCK);
  const struct {
    int32_t x, y, sourceX, width;
    Result result;
    Bytes blues;
  } cases[] = {
      {0, 0, 0, 3, QV_S_OK, {1, 2, 3, 0}},
      {2, 0, 0, 3, QV_S_OK, {0, 0, 1, 2}},
      {-1, 0, 0, 3, QV_S_OK, {2, 3, 0, 0}},
      {1, 0, -1, 3, QV_S_OK, {0, 0, 1, 2}},
      {0, 0, 1, 1, QV_S_OK, {2, 0, 0, 0}},
      {0, 0, 2, most, QV_S_OK, {3, 0, 0, 0}},
      {-3, 0, 0, 3, QV_S_OK, {0, 0, 0, 0}},
      {-4, 0, 0, 3, QV_E_INVALIDARG, {0, 0, 0, 0}},
      {least, least, least, most, QV_E_INVALIDARG, {0, 0, 0, 0}},
      {4, 0, 0, 3, QV_E_INVALIDARG, {0, 0, 0, 0}},
      {0, 0, 3, 3, QV_E_INVALIDARG, {0, 0, 0, 0}},
  };
  for (const auto& [x, y, sourceX, width, result, blues] : cases) {
    CPixelBuffer canvas = MakePicture(PF_BGRA8, 4, 1, {});
    EXPECT_EQ(CompositePixelBuffer(canvas, x, y, source, sourceX, 0, width, 1, 255), result) << x << sourceX;
    const Bytes channels = ChannelsOf(canvas);
    for (size_t i = 0; i < blues.size(); ++i) EXPECT_EQ(channels[4 * i], blues[i]) << x << " " << sourceX;
  }
}

// The format of the canvas decides here: PF_RGB8 fails, though PF_BGR8 with the same size of pixel
// is accepted.
TEST(PixelCompositing, RefusesOtherFormatsAndEmptyPictures) {
  CPixelBuffer canvas = MakePicture(PF_RGB8, 1, 1, {}), empty;
  const CPixelBuffer source = MakePicture(PF_BGRA8, 1, 1, {});
  EXPECT_EQ(CompositePixelBuffer(canvas, 0, 0, source, 0, 0, 1, 1, 255), QV_E_FAIL);
  EXPECT_EQ(CompositePixelBuffer(empty, 0, 0, source, 0, 0, 1, 1, 255), QV_E_INVALIDARG);
}

}  // namespace
}  // namespace QV
