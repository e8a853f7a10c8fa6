/*
 * Checks the curves that a model stores as text: a range and variance, then in braces a count and
 * five numbers for each point. A curve's height between 0 and 1 is mapped onto the range, so a
 * height of 1 gives the maximum. Parsing is forgiving, and these tests pin down what is left of a
 * curve after bad input. Saved text must read back to the same text.
 */
#include "engine/trees/runtime/model/bezier_spline.h"

#include <gtest/gtest.h>

#include <string>

namespace Sylvrane {
namespace {

constexpr const char* FLAT = "BezierSpline 2 4 0.5 { 2 0 1 2 0 0.1 1 1 1 0 0.1 }";
constexpr const char* LINE = "BezierSpline 0 1 0 { 2 0 0 0.707107 0.707107 0.1 1 1 0.707107 0.707107 0.1 }";
constexpr const char* FROND_PROFILE =
    "BezierSpline 0.0 1.0 0.0 { 3 0 0.00138887 0.337009 0.941501 0.132767 0.493215 0.998903 1 0.00102074 "
    "0.23702 1 -6.24607e-008 0.307222 -0.951638 0.126974 }";

TEST(BezierSplineTest, FlatCurveAndItsText) {
  const stBezierSpline cCurve(FLAT);
  // Places outside the curve take the value at its end, and NaN must not lead astray the search
  // for a place.
  for (const float x : {-3.0f, 0.0f, 0.5f, 1.0f, 7.0f, std::nanf("")}) EXPECT_EQ(cCurve.Evaluate(x), 4.0f);
  EXPECT_EQ(cCurve.Save(), "BezierSpline 2 4 0.5\n{\n\t2\n\t0 1 1 0 0.1\n\t1 1 1 0 0.1\n\n}\n");
}

TEST(BezierSplineTest, LineIsReadWithItsSmallShift) {
  const stBezierSpline cCurve(LINE);
  EXPECT_EQ(cCurve.Evaluate(0.0f), 0.0f);
  EXPECT_EQ(cCurve.Evaluate(1.0f), 1.0f);
  // Between its ends the line runs about 0.2% low: 0.25 * 0.998 = 0.2495.
  EXPECT_NEAR(cCurve.Evaluate(0.25f), 0.2495f, 1e-5f);
  EXPECT_NEAR(cCurve.Evaluate(0.75f), 0.7485f, 1e-5f);
}

TEST(BezierSplineTest, SavingAgainGivesTheSameText) {
  for (const char* szText : {FLAT, LINE, FROND_PROFILE}) {
    // The first save may change the wording of the text, so the comparison starts from saved text.
    const std::string strText = stBezierSpline(szText).Save();
    EXPECT_EQ(stBezierSpline(strText).Save(), strText);
  }
  uint32_t n = 1;
  // The unsigned product wraps, and the 24 bits kept fit a float exactly, giving numbers from 0 up
  // to but not including 1.
  const auto Random = [&n] { return static_cast<float>((n = n * 1664525u + 1013904223u) >> 8) * 0x1p-24f; };
  for (int i = 0; i < 2000; ++i) {
    std::string strText = "BezierSpline 0 1 0 { 1";
    for (int j = 0; j < 5; ++j) strText += " " + std::to_string(Random());
    strText = stBezierSpline(strText).Save();
    ASSERT_EQ(stBezierSpline(strText).Save(), strText);
  }
}

TEST(BezierSplineTest, VarianceAlwaysDraws) {
  const stBezierSpline cFlat(FLAT);
  stBezierSpline cCalm(LINE);
  // Two sources with the same seed: cOther foretells what cRandom draws.
  SylRandomSource cRandom(1), cOther(1);
  EXPECT_FLOAT_EQ(cFlat.EvaluateWithVariance(0.5f, false, cRandom), 4.0f + cOther.Range(-0.5f, 0.5f));
  EXPECT_FLOAT_EQ(cFlat.VarianceAt(0.5f, cRandom), cOther.Range(-0.5f, 0.5f));
  EXPECT_EQ(cCalm.EvaluateWithVariance(0.5f, true, cRandom), cCalm.Evaluate(0.5f));
  EXPECT_EQ(cCalm.VarianceAt(0.5f, cRandom), 0.0f);
  // The calm curve has no variance but still drew twice. Skipping those draws would shift the
  // random numbers that follow.
  cOther.Next();
  cOther.Next();
  EXPECT_EQ(cRandom.Next(), cOther.Next());

  // Scaled by the height, which is 0 at the start of the line.
  cCalm.m_fVariance = 1.0f;
  EXPECT_EQ(cCalm.EvaluateWithVariance(0.0f, true, cRandom), 0.0f);
}

TEST(BezierSplineTest, BadTextKeepsThePoints) {
  struct {
    const char* szText;
    float fAtMiddle;
    bool bHasPoints;
  } const asCases[] = {
      {"", 4.0f, true},
      {"Bezier 0 1 0 { 2 0 0 1 0 0 1 0 1 0 0 }", 4.0f, true},
      {"BezierSpline 0 9 0 2 0 0 1 0 0 1 0 1 0 0 }", 9.0f, true},  // no brace: only the range is new
      {"BezierSpline 0 9 0 { -3 }", 9.0f, false},
      {"BezierSpline 0 9 0 { 99999999999 0 0", 9.0f, false},
      {"BezierSpline 0 1.5e1 0 { 2000000000 0 0 1 0 0 1 0 1 0 0 }", 0.0f, true},  // fewer points than it says
      {"BezierSpline 0 9 0 { 3 0.5 0 1 0 0 0.5 0 1 0 0 0.2 0 1 0 0 }", 0.0f, true},  // doesn't rise in x
      {"BezierSpline 1e999 nan -1e99999999999 { 2 1e99 0 1 0 0 -1e99 0 1 0 1e99 }", std::nanf(""), true},
  };
  for (const auto& [szText, fAtMiddle, bHasPoints] : asCases) {
    // Each text is parsed over a curve that already has points, so what survives can be told from
    // what is new. A curve left without points gives its maximum.
    stBezierSpline cCurve(FLAT);
    cCurve.Parse(szText);
    const float f = cCurve.Evaluate(0.5f);
    // A NaN in the table accepts any result; that text just has to be parsed and evaluated.
    EXPECT_TRUE(f == fAtMiddle || std::isnan(fAtMiddle)) << szText << ": " << f;
    EXPECT_EQ(cCurve.HasPoints(), bHasPoints) << szText;
  }
  // One point makes no curve, so the minimum is returned though the point's height is 1.
  EXPECT_EQ(stBezierSpline("BezierSpline 3 4 0 { 1 0 1 1 0 0 }").Evaluate(0.5f), 3.0f);
}

TEST(BezierSplineTest, NumbersThatOverflowSurviveSaving) {
  // 1e39 is beyond a float and becomes infinite. The zero with the huge exponent is expected as
  // NaN.
  const std::string strText = stBezierSpline("BezierSpline -1e39 1e39 0e999 { 1 0 1 1e39 2 0 }").Save();
  const stBezierSpline cAgain(strText);
  EXPECT_EQ(cAgain.m_fMin, -INFINITY);
  EXPECT_EQ(cAgain.m_fMax, INFINITY);
  EXPECT_TRUE(std::isnan(cAgain.m_fVariance));
  EXPECT_EQ(cAgain.Save(), strText);
}

}  // namespace
}  // namespace Sylvrane
