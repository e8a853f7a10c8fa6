/*
 * Pins down how times are matched to keys from a given starting index, how values are eased, in
 * which order quaternions multiply, and that a matrix taken apart into its parts can be put
 * together again. The expected values are small enough to work out by hand.
 */
#include <gtest/gtest.h>

#include "engine/core/animation/key_search.h"
#include "engine/core/animation/time_key.h"
#include "engine/core/math/rts.h"

namespace QV {
namespace {

TEST(OlderTimes, AreTheSameWithinTheTolerance) {
  using enum KeyMatch;
  // A time 0.005 from a key still matches it, while one 0.01 away does not. Where the search
  // starts matters too: from key 2, 10.245 is reported as Backward to key 1, not as OnKey.
  const std::vector<Time> times{0.5f, 10.25f, 20};
  const struct {
    Time time;
    size_t start;
    KeyMatch match;
    size_t index;
  } cases[] = {{0.49f, 2, BeforeFirst, 0}, {0.495f, 0, OnKey, 0},     {10.245f, 0, OnKey, 1},
               {10.24f, 0, Forward, 0},    {10.245f, 2, Backward, 1}, {20.005f, 1, OnKey, 2},
               {20.01f, 0, AfterLast, 2}};
  for (const auto& [time, start, match, expected] : cases) {
    size_t index = 0;
    EXPECT_EQ(FindTimeIndex(time, std::span(times), start, index), match) << time;
    EXPECT_EQ(index, expected) << time;
  }
  size_t cursor = 0;
  KeyInterval interval;
  // The time lies 2.4375 past the key at 0.5, in an interval of 9.75, which makes a quarter.
  ASSERT_EQ(FindTimeInterval(2.9375f, std::span(times), cursor, interval), Forward);
  EXPECT_EQ(interval.Fraction, 0.25f);
}

TEST(OlderEasing, AlwaysSquaresAndNeverSteps) {
  EXPECT_EQ(EaseValue(0.5f, ETransitionType::TT_EASE_IN, 100), 0.25f);
  // Easing out mirrors easing in: 1 - 0.5 * 0.5 = 0.75.
  EXPECT_EQ(EaseValue(0.5f, ETransitionType::TT_EASE_OUT, 1), 0.75f);
  EXPECT_EQ(EaseValue(1, ETransitionType::TT_STEP, 50), 0);
}

TEST(OlderQuaternions, MultiplyInTheOtherOrder) {
  CQuaternion i{1, 0, 0, 0};
  const CQuaternion j{0, 1, 0, 0};
  EXPECT_EQ(MultiplyQuaternion(i, j).z, 1);
  // The operator multiplies as j times i, hence the other sign. It changes i, so it has to come
  // after the check above.
  EXPECT_EQ((i *= j).z, -1);
}

// With two equal factors the stretch is found by products of quaternions.
TEST(OlderQuaternions, TakeMatricesApartAsTheNewerOnesDo) {
  for (const CVector3<float>& scale : {CVector3<float>{3, 1, 1}, {1, 3, 1}, {1, 1, 3}}) {
    for (const float angle : {0.3f, 1.0f, 2.0f, 2.8f}) {
      CRts rts;
      rts.Scale = scale;
      rts.Stretch = CQuaternion::MakeRotationAxis({1, 2, 3}, angle);
      // Matrices are compared and not parts, because with two equal factors different stretch
      // rotations give the same matrix.
      const CMatrix4 matrix = RtsToMatrix(rts), again = RtsToMatrix(MatrixToRts(matrix));
      for (int i = 0; i < 16; ++i) EXPECT_NEAR(again.m[i], matrix.m[i], 1e-4f) << angle;
    }
  }
}

}  // namespace
}  // namespace QV
