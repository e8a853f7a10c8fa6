/*
 * Fixes the exact results of the vector helpers, including where they depart from true
 * mathematics, since the shape of a tree is computed with them.
 */
#include "engine/trees/runtime/model/vector.h"

#include <gtest/gtest.h>

namespace Sylvrane {
namespace {

TEST(VectorTest, FastSqrtHasItsErrors) {
  EXPECT_EQ(FastSqrt(1.0f), 1.0f);
  EXPECT_EQ(FastSqrt(2.0f), 1.5f);
  EXPECT_EQ(FastSqrt(4.0f), 2.0f);
  // The results fit halving the exponent and the fraction: 400 is 1.5625 times 2^8, which gives
  // 1.28125 times 2^4, or 20.5 instead of 20.
  EXPECT_EQ(FastSqrt(400.0f), 20.5f);
  EXPECT_EQ(FastSqrt(0.0f), 1.5f * 0x1p-64f);
}

TEST(VectorTest, NormalizeKeepsShortVectorsShort) {
  EXPECT_EQ(Normalize({3.0f, 0.0f, 4.0f}), (SylVec3{0.6f, 0.0f, 0.8f}));
  // Divided as if its length were 0.01, not 0.001, so the result is 0.1 long.
  EXPECT_FLOAT_EQ(Normalize({0.001f, 0.0f, 0.0f}).x, 0.1f);
}

TEST(VectorTest, RegionGrowsFromNothing) {
  const SylRegion cRegion = SylRegion().Grow({1, 2, 3}).Grow({-1, 5, 0});
  EXPECT_EQ(cRegion.m_cMin, (SylVec3{-1, 2, 0}));
  EXPECT_EQ(cRegion.m_cMax, (SylVec3{1, 5, 3}));
  EXPECT_EQ(cRegion.Union(SylRegion()).m_cMin, cRegion.m_cMin);
}

void ExpectNear(const SylVec3& a, const SylVec3& b) {
  EXPECT_NEAR(a.x, b.x, 1e-6f);
  EXPECT_NEAR(a.y, b.y, 1e-6f);
  EXPECT_NEAR(a.z, b.z, 1e-6f);
}

TEST(VectorTest, QuarterTurnsRunFromAxisToAxis) {
  const SylVec3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  ExpectNear(x * SylFrame::Rotation(z, 90.0f), y);
  ExpectNear(y * SylFrame::Rotation(x, 90.0f), z);
  ExpectNear(z * SylFrame::Rotation(y, 90.0f), x);

  // Once tilted, a frame that turns about its own x axis keeps that axis.
  const SylFrame cTilted = SylFrame::Rotation(y, 40.0f);
  ExpectNear((SylFrame::Rotation(x, 70.0f) * cTilted).m_acRows[0], cTilted.m_acRows[0]);
}

TEST(VectorTest, ColorsAndNumbersStayInTheirRange) {
  // Red is the lowest byte and alpha is full. 0.5 gives 127.5, cut to 0x7F. Below, 7 is held at
  // 255, while -1 and NaN become 0.
  EXPECT_EQ(PackColor(1.0f, 0.5f, 0.0f), 0xFF007FFFu);
  EXPECT_EQ(PackColor(7.0f, -1.0f, std::nanf("")), 0xFF0000FFu);
  EXPECT_EQ(TruncateToInt(-2.9), -2);
  EXPECT_EQ(TruncateToInt(1e20), 2147483647);
  EXPECT_EQ(TruncateToInt(std::nan("")), 0);
}

}  // namespace
}  // namespace Sylvrane
