/*
 * Pins down the edge cases of three number helpers through tables of inputs and exact results:
 * rounding to whole numbers, the test for nearly zero, and division in 16.16 fixed point. Out of
 * range results end at the limits of the integer type and don't wrap around.
 */
#include "engine/core/math/rounding.h"

#include <gtest/gtest.h>

namespace QV {
namespace {

TEST(Rounding, RoundToIntTakesHalvesAwayFromZeroAndSaturates) {
  constexpr float INF = std::numeric_limits<float>::infinity();
  struct {
    float value;
    int32_t rounded;
  } const cases[] = {{2.5f, 3},
                     {-2.5f, -3},
                     {0.49f, 0},
                     {0.49999997f, 0},       // adding a half in single precision would give 1
                     {8388609.0f, 8388609},  // and here an even number
                     {-0.5f, -1},
                     {2147483520.0f, 2147483520},
                     {3e9f, INT32_MAX},
                     {-3e9f, INT32_MIN},
                     {INF, INT32_MAX},
                     {-INF, INT32_MIN},
                     {NAN, 0}};
  for (const auto& [value, rounded] : cases) EXPECT_EQ(RoundToInt(value), rounded) << value;
}

TEST(Rounding, IsNearZeroExcludesTheTolerance) {
  // The bound itself is already outside, on both sides of zero.
  EXPECT_FALSE(IsNearZero(0.00001f));
  EXPECT_FALSE(IsNearZero(-0.00001f));
  EXPECT_TRUE(IsNearZero(-0.0000099f));
}

TEST(Rounding, FixedDiv) {
  // The quotient is a * 65536 / b with the fraction cut off towards zero: 1 / 6 gives 10922.67 and
  // so 0x2AAA, and 1 / -3 gives -21845.33 and so -0x5555. A divisor of zero gives 0.
  struct {
    int32_t a, b, quotient;
  } const cases[] = {{0x10000, 0x20000, 0x8000},
                     {0x10000, 0x60000, 0x2AAA},
                     {0x10000, 0xFF0000, 0x101},
                     {0x30000, 0x20000, 0x18000},
                     {-0x10000, 0x20000, -0x8000},
                     {0x10000, -0x30000, -0x5555},
                     {1, 1, 0x10000},
                     {5, 0, 0},
                     {INT32_MIN, 1, INT32_MIN},
                     {INT32_MIN, -1, INT32_MAX}};
  for (const auto& [a, b, quotient] : cases) EXPECT_EQ(FixedDiv(a, b), quotient) << a << " / " << b;
}

}  // namespace
}  // namespace QV
