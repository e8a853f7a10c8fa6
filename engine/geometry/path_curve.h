#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/result.h"
#include "engine/core/math/vector.h"

namespace QV {

enum class EPathType : int32_t { PT_Linear, PT_Spline };

// A curve through control points, straight between them or a natural cubic spline. Samples along it answer
// where a part of its length ends. A closed curve runs from its third control point to the last but one; the
// points before and behind only shape its ends.
struct CPathCurve {
  // One coordinate between a control point and the next: a polynomial of the way f from 0 to 1.
  struct CubicSegment {
    float Gamma = 0, Delta = 0;  // of the fit, kept for the next one
    float D = 0;                 // the slope at the control point
    CVector4 Param;              // x + y * f + z * f^2 + w * f^3
  };

  std::vector<CVector3<float>> CtrlXYZ;
  EPathType PathType = EPathType::PT_Spline;
  bool IsClose = false;

  // Computed by BuildSamples.
  std::vector<CubicSegment> CubicX, CubicY, CubicZ;
  std::vector<float> Length;             // from the start to each sample, as a part of the whole
  std::vector<uint32_t> PartStart;       // the first sample in each of as many equal parts of the length
  std::vector<CVector3<float>> LineXYZ;  // the samples
  std::vector<float> SampleRatio;        // the control points passed at each sample, with fractions
  std::vector<int32_t> CtrlAtLength;     // the sample of each control point that the curve runs through

  static constexpr size_t MOST_SAMPLES = size_t{1} << 18;

  // Assigned as a whole, or not at all where memory runs out.
  CPathCurve() = default;
  CPathCurve(const CPathCurve&) = default;
  CPathCurve(CPathCurve&&) = default;
  CPathCurve& operator=(const CPathCurve& other) { return *this = CPathCurve(other); }
  CPathCurve& operator=(CPathCurve&&) = default;

  size_t FirstControl() const { return IsClose ? 2 : 0; }
  size_t ControlCount() const;  // of those that the curve runs through

  // Control points before `first` are as they were at the last call. The spacing is that of the samples near
  // the first control point; they get denser from one control point to the next, as far as the limit allows.
  // Fails, and leaves no samples, when the curve has no finite length or memory runs out.
  Result BuildSamples(size_t first, float spacing, size_t mostSamples = MOST_SAMPLES);

  // A place between two samples, or on one when both are the same.
  struct Place {
    size_t Before, After;
    float Fraction;
  };
  Place FindLength(float length) const;  // there must be samples

  CVector3<float> PointOnLine(const Place& place) const;
  CVector3<float> PointOnSpline(const Place& place) const;

  // The point after so many control points, with fractions; the spline's ends beyond them.
  CVector3<float> EvaluateSpline(float controls) const;

  void ClearCurve();  // all that BuildSamples computes

 private:
  void ClearSamples();
  void SolveNaturalCubics(size_t first);
  size_t PartOf(float length) const;
  Result FinishLengths(float total);
  template <typename PointAt>
  Result Sample(float estimateStep, float spacing, size_t mostSamples, PointAt pointAt);
};

// Fits a spline to one coordinate, x, y or z, of two or more points. Those before `first` are as they were
// when the segments were last solved.
void SolveNaturalCubic(const std::vector<CVector3<float>>& points, float CVector3<float>::*coordinate,
                       size_t first, std::vector<CPathCurve::CubicSegment>& segments);

}  // namespace QV
