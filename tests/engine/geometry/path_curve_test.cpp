/*
 * Checks the curve that paths are built on: BuildSamples fits the control points and fills LineXYZ
 * and Length, and FindLength then turns a part of the whole length into a place that PointOnSpline
 * or PointOnLine evaluates. Length runs from 0 to 1 over the curve, so these lookups need samples
 * built beforehand. The tests compare results with hand-computed values, with a curve built afresh
 * or with a finely summed length, and end with input that is not finite or has no extent.
 */
#include "engine/geometry/path_curve.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

CPathCurve MakeCurve(std::vector<Vector> points, EPathType type = EPathType::PT_Spline,
                     bool isClose = false) {
  CPathCurve curve;
  curve.CtrlXYZ = std::move(points);
  curve.PathType = type;
  curve.IsClose = isClose;
  return curve;
}

// Eight points, so that the closed form has enough: it runs from index 2 to index 6 and uses the
// others as neighbours beyond its ends.
const std::vector<Vector> WINDING{{0, 0, 0},     {100, 50, 10},   {150, 200, -20}, {60, 260, 40},
                                  {-80, 210, 0}, {-120, 60, -30}, {-40, -30, 0},   {300, -40, 80}};

TEST(PathCurve, IsStraightBetweenTwoPointsAndStopsAtTheEnds) {
  CPathCurve curve = MakeCurve({{1, 2, 3}, {5, 4, 3}});
  EXPECT_EQ(curve.BuildSamples(0, 20), QV_S_OK);
  // The whole part of the argument picks the segment and the fraction the place within it, so 0.5
  // is the middle: x is (1 + 5) / 2 = 3. Arguments outside the curve are held to its ends, and NaN
  // gives the start.
  EXPECT_THAT(curve.EvaluateSpline(0.5f), Near({3, 3, 3}));
  EXPECT_THAT(curve.EvaluateSpline(7), Near({5, 4, 3}));
  EXPECT_THAT(curve.EvaluateSpline(-3), Near({1, 2, 3}));
  EXPECT_THAT(curve.EvaluateSpline(NAN), Near({1, 2, 3}));
}

TEST(PathCurve, FitsANaturalSpline) {
  std::vector<CPathCurve::CubicSegment> segments;
  SolveNaturalCubic({{0, 0, 0}, {1, 0, 0}, {0, 0, 0}}, &Vector::x, 0, segments);
  // Coefficients in rising powers of t, for x going 0, 1, 0. The first segment is 1.5t - 0.5t³,
  // which reaches 1 at t = 1 with slope 0 and second derivative -3. The second, 1 - 1.5t² + 0.5t³,
  // starts with just those values and ends at 0 with slope -1.5 and second derivative 0, as a
  // natural spline must.
  const CVector4 expected[] = {{0, 1.5f, 0, -0.5f}, {1, 0, -1.5f, 0.5f}};
  for (size_t i = 0; i < 2; ++i) {
    EXPECT_NEAR(segments[i].Param.x, expected[i].x, 1e-6);
    EXPECT_NEAR(segments[i].Param.y, expected[i].y, 1e-6);
    EXPECT_NEAR(segments[i].Param.z, expected[i].z, 1e-6);
    EXPECT_NEAR(segments[i].Param.w, expected[i].w, 1e-6);
  }
  // The entry behind the last segment holds the slope at the end point.
  EXPECT_NEAR(segments[2].D, -1.5f, 1e-6);
}

TEST(PathCurve, RefitsFromTheFirstChange) {
  CPathCurve curve = MakeCurve(WINDING);
  ASSERT_EQ(curve.BuildSamples(0, 20), QV_S_OK);
  // A refit from the given control point must match a full build exactly, hence the comparison
  // without tolerance. A change before that point would go unnoticed.
  const auto expectFresh = [&](size_t first) {
    EXPECT_EQ(curve.BuildSamples(first, 20), QV_S_OK);
    CPathCurve fresh = MakeCurve(curve.CtrlXYZ);
    EXPECT_EQ(fresh.BuildSamples(0, 20), QV_S_OK);
    EXPECT_EQ(curve.LineXYZ, fresh.LineXYZ);
    EXPECT_EQ(curve.Length, fresh.Length);
  };
  curve.CtrlXYZ[5] = {-200, 90, 10};
  expectFresh(5);
  curve.CtrlXYZ.push_back({400, 0, 0});
  curve.CtrlXYZ.push_back({400, 90, 0});
  // The first new point is given, index 8 of 10. The former last point also gets a new segment, so
  // the refit has to reach back before the given index.
  expectFresh(curve.CtrlXYZ.size() - 2);
  curve.CtrlXYZ.resize(4);
  // Here the index equals the number of points left: none of them changed, but the curve now ends
  // earlier and its spline bends differently.
  expectFresh(4);
}

// The length of the spline up to each of many points, added up in double.
void ExpectSplineLengths(const CPathCurve& curve, float tolerance) {
  constexpr int steps = 200'000;
  // A closed curve does not start at control point 0, so the parameter is counted from its first
  // one.
  const double begin = static_cast<double>(curve.FirstControl());
  const double segments = static_cast<double>(curve.ControlCount() - 1);
  const auto point = [&](int i) {
    return curve.EvaluateSpline(static_cast<float>(begin + segments * i / steps));
  };
  std::vector<double> lengths{0};
  for (int i = 1; i <= steps; ++i) {
    const Vector way = point(i) - point(i - 1);
    lengths.push_back(lengths.back() + std::hypot(double{way.x}, double{way.y}, double{way.z}));
  }
  // Each point checked has a known part of the length, so looking up that part must lead back to
  // the same point.
  for (int i = 0; i <= steps; i += 997) {
    const auto part = static_cast<float>(lengths[static_cast<size_t>(i)] / lengths.back());
    EXPECT_THAT(curve.PointOnSpline(curve.FindLength(part)), Near(point(i), tolerance)) << part;
  }
}

TEST(PathCurve, FindsPointsByLength) {
  for (const bool isClose : {false, true}) {
    CPathCurve curve = MakeCurve(WINDING, EPathType::PT_Spline, isClose);
    // Lookups between samples are approximate: a spacing of 1 keeps them within 0.002, a spacing
    // of 20 within 0.3.
    ASSERT_EQ(curve.BuildSamples(0, 1), QV_S_OK);
    ExpectSplineLengths(curve, 0.002f);
    ASSERT_EQ(curve.BuildSamples(0, 20), QV_S_OK);
    ExpectSplineLengths(curve, 0.3f);
    EXPECT_THAT(curve.PointOnSpline(curve.FindLength(0)), Near(WINDING[isClose ? 2 : 0]));
    EXPECT_THAT(curve.PointOnSpline(curve.FindLength(1)), Near(WINDING[isClose ? 6 : 7], 1e-3f));
  }
  for (const float spacing : {1.0f, std::numeric_limits<float>::infinity()}) {
    CPathCurve line = MakeCurve({{0, 0, 0}, {3, 0, 0}, {3, 1, 0}}, EPathType::PT_Linear);
    ASSERT_EQ(line.BuildSamples(0, spacing), QV_S_OK);
    // At spacing 1 the first segment gets 3 steps and the second 4, for the way of 4 up to its
    // end; with the start that makes 8 samples. An infinite spacing leaves the control points
    // alone.
    EXPECT_EQ(line.LineXYZ.size(), spacing == 1 ? 8 : 3);
    // The whole way is 3 + 1 = 4, so a half is 2 along the first side, 0.75 is the corner and
    // 0.875 is half way up the second side.
    EXPECT_THAT(line.PointOnLine(line.FindLength(0.5f)), Near({2, 0, 0}));
    EXPECT_THAT(line.PointOnLine(line.FindLength(0.75f)), Near({3, 0, 0}));
    EXPECT_THAT(line.PointOnLine(line.FindLength(0.875f)), Near({3, 0.5f, 0}));
  }
}

// Samples lie at a fixed part of the way up to the next control point, not at a fixed distance.
TEST(PathCurve, SpacesSamplesByTheWholeWay) {
  CPathCurve curve = MakeCurve({{0, 0, 0}, {100, 0, 0}, {200, 0, 0}});
  ASSERT_EQ(curve.BuildSamples(0, 20), QV_S_OK);
  // The first segment gets 100 / 20 = 5 steps of 20 units, the second 200 / 20 = 10 steps of 10
  // units. Sample 6 thus lies at 110 of 200, which is 0.55.
  EXPECT_EQ(curve.CtrlAtLength, (std::vector<int32_t>{0, 5, 15}));
  EXPECT_NEAR(curve.Length[1], 0.1f, 1e-5);
  EXPECT_NEAR(curve.Length[6], 0.55f, 1e-5);
  EXPECT_EQ(curve.Length.back(), 1);
}

TEST(PathCurve, EndsForAnyInput) {
  constexpr float huge = 3e38f, nan = NAN;
  CPathCurve none = MakeCurve(WINDING, EPathType::PT_Spline, true);
  // Three points are too few for a closed curve. That is reported as QV_S_FALSE, a success without
  // samples, and not as an error.
  none.CtrlXYZ.resize(3);
  EXPECT_EQ(none.BuildSamples(0, 20), QV_S_FALSE);
  EXPECT_TRUE(none.Length.empty());

  for (const EPathType type : {EPathType::PT_Linear, EPathType::PT_Spline}) {
    // Both huge values are finite, but the distance between two such points overflows a float, so
    // they are refused just like NaN.
    for (const Vector& broken : {Vector{nan, 0, 0}, Vector{huge, -huge, 0}}) {
      CPathCurve curve = MakeCurve({{0, 0, 0}, broken, {-huge, 0, 0}}, type);
      EXPECT_EQ(curve.BuildSamples(0, 20), QV_E_BADFORMAT);
      EXPECT_TRUE(curve.Length.empty());
    }
    // Taken literally, these spacings would ask for endless or countless samples, so the limit of
    // 1000 decides. The doubled first point adds a segment without length.
    for (const float spacing : {0.0f, -1.0f, 1e-30f, nan}) {
      CPathCurve curve = MakeCurve({{0, 0, 0}, {0, 0, 0}, {1e15f, 0, 0}}, type);
      EXPECT_EQ(curve.BuildSamples(0, spacing, 1000), QV_S_OK);
      EXPECT_NEAR(static_cast<double>(curve.Length.size()), 1000, 5);
      EXPECT_EQ(curve.FindLength(nan).Before, 0);
    }
    CPathCurve point = MakeCurve({{1, 2, 3}, {1, 2, 3}}, type);
    EXPECT_EQ(point.BuildSamples(0, 0), QV_S_OK);
    // With no length at all there is nothing to divide by, and the lengths stay 0 instead of
    // turning into NaN.
    EXPECT_EQ(point.Length, (std::vector<float>{0, 0}));
    EXPECT_THAT(point.PointOnLine(point.FindLength(0.5f)), Near({1, 2, 3}));
  }
}

}  // namespace
}  // namespace QV
