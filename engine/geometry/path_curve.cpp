#include "engine/geometry/path_curve.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numeric>

namespace QV {
namespace {

// Adds up the way from point to point.
struct Way {
  CVector3<float> end;
  float length = 0;

  void GoTo(const CVector3<float>& point) {
    const CVector3<float> step = point - end;
    const double x = step.x, y = step.y, z = step.z;
    length += std::sqrt(static_cast<float>(x * x + y * y + z * z));
    end = point;
  }
};

float Evaluate(const CVector4& param, float f) {
  return ((param.w * f + param.z) * f + param.y) * f + param.x;
}

}  // namespace

void SolveNaturalCubic(const std::vector<CVector3<float>>& points, float CVector3<float>::*coordinate,
                       size_t first, std::vector<CPathCurve::CubicSegment>& segments) {
  const size_t last = points.size() - 1;
  const size_t solved = segments.size();
  const auto x = [&](size_t i) { return points[i].*coordinate; };
  const auto from = [](size_t changed) { return changed > 1 ? changed - 1 : 1; };
  segments.resize(points.size());

  segments[0].Gamma = 0.5f;
  for (size_t i = from(solved); i < last; ++i) segments[i].Gamma = 1 / (4 - segments[i - 1].Gamma);
  segments[last].Gamma = 1 / (2 - segments[last - 1].Gamma);

  segments[0].Delta = 3 * (x(1) - x(0)) * segments[0].Gamma;
  for (size_t i = from(std::min(first, solved)); i < last; ++i)
    segments[i].Delta = (3 * (x(i + 1) - x(i - 1)) - segments[i - 1].Delta) * segments[i].Gamma;
  segments[last].Delta = (3 * (x(last) - x(last - 1)) - segments[last - 1].Delta) * segments[last].Gamma;

  segments[last].D = segments[last].Delta;
  for (size_t i = last; i-- > 0;) {
    const float next = segments[i + 1].D, step = x(i + 1) - x(i);
    const float slope = segments[i].Delta - segments[i].Gamma * next;
    segments[i].D = slope;
    segments[i].Param = {x(i), slope, 3 * step - 2 * slope - next, -2 * step + slope + next};
  }
}

void CPathCurve::SolveNaturalCubics(size_t first) {
  if (CtrlXYZ.size() < 2) return;
  SolveNaturalCubic(CtrlXYZ, &CVector3<float>::x, first, CubicX);
  SolveNaturalCubic(CtrlXYZ, &CVector3<float>::y, first, CubicY);
  SolveNaturalCubic(CtrlXYZ, &CVector3<float>::z, first, CubicZ);
}

size_t CPathCurve::ControlCount() const {
  if (!IsClose) return CtrlXYZ.size();
  return CtrlXYZ.size() < 4 ? 0 : CtrlXYZ.size() - 3;
}

CVector3<float> CPathCurve::EvaluateSpline(float controls) const {
  if (CtrlXYZ.size() < 2 || CubicX.size() < 2) return CtrlXYZ.empty() ? CVector3<float>() : CtrlXYZ[0];
  const auto end = static_cast<int32_t>(CubicX.size() - 1);
  int32_t i = 0;
  float f = 0;
  if (controls >= static_cast<float>(end)) {
    i = end - 1;
    f = 1;
  } else if (controls > 0) {
    i = static_cast<int32_t>(controls);
    f = controls - static_cast<float>(i);
  }
  return {Evaluate(CubicX[i].Param, f), Evaluate(CubicY[i].Param, f), Evaluate(CubicZ[i].Param, f)};
}

Result CPathCurve::BuildSamples(size_t first, float spacing, size_t mostSamples) try {
  if (PathType == EPathType::PT_Linear) {
    return Sample(1, spacing, mostSamples,
                  [this](size_t i, float f) { return CtrlXYZ[i - 1] * (1 - f) + CtrlXYZ[i] * f; });
  }
  if (PathType != EPathType::PT_Spline) return QV_S_FALSE;
  SolveNaturalCubics(first);
  return Sample(1 / 11.0f, spacing, mostSamples,
                [this](size_t i, float f) { return EvaluateSpline(static_cast<float>(i) + f - 1); });
} catch (const std::bad_alloc&) {
  ClearCurve();
  return QV_E_OUTOFMEMORY;
}

void CPathCurve::ClearCurve() {
  CubicX.clear();
  CubicY.clear();
  CubicZ.clear();
  ClearSamples();
}

void CPathCurve::ClearSamples() {
  Length.clear();
  PartStart.clear();
  LineXYZ.clear();
  SampleRatio.clear();
  CtrlAtLength.clear();
}

// pointAt(i, f) is the point between the control points i - 1 and i. First comes the way to each control
// point, by and large: it says how many samples there are to be.
template <typename PointAt>
Result CPathCurve::Sample(float estimateStep, float spacing, size_t mostSamples, PointAt pointAt) {
  const size_t begin = FirstControl(), end = begin + ControlCount();
  ClearSamples();
  if (begin == end) return QV_S_FALSE;

  Way estimate{CtrlXYZ[begin]};
  std::vector<float> lengths{0};
  for (size_t i = begin + 1; i < end; ++i) {
    for (float f = estimateStep; f < 1; f += estimateStep) estimate.GoTo(pointAt(i, f));
    estimate.GoTo(pointAt(i, 1));
    lengths.push_back(estimate.length);
  }
  if (!std::isfinite(estimate.length)) return QV_E_BADFORMAT;
  const double total = std::accumulate(lengths.begin(), lengths.end(), 0.0);
  const auto least = static_cast<float>(total / static_cast<double>(std::max<size_t>(mostSamples, 1)));
  if (!(spacing >= least)) spacing = least;

  Way way{CtrlXYZ[begin]};
  const auto addSample = [&](const CVector3<float>& point, float ratio) {
    way.GoTo(point);
    LineXYZ.push_back(point);
    Length.push_back(way.length);
    SampleRatio.push_back(ratio - static_cast<float>(begin));
  };
  addSample(CtrlXYZ[begin], static_cast<float>(begin));
  CtrlAtLength.push_back(0);
  for (size_t i = begin + 1; i < end; ++i) {
    const float step = spacing / lengths[i - begin];
    for (float f = step; f < 1; f += step) addSample(pointAt(i, f), static_cast<float>(i) + f - 1);
    addSample(pointAt(i, 1), static_cast<float>(i));
    CtrlAtLength.push_back(static_cast<int32_t>(Length.size() - 1));
  }
  return FinishLengths(way.length);
}

Result CPathCurve::FinishLengths(float total) {
  if (!std::isfinite(total)) {
    ClearSamples();
    return QV_E_BADFORMAT;
  }
  for (float& length : Length) length = total == 0 ? 0 : length / total;
  for (size_t i = 0; i < Length.size(); ++i)
    PartStart.resize(PartOf(Length[i]) + 1, static_cast<uint32_t>(i));
  PartStart.resize(Length.size() + 2, static_cast<uint32_t>(Length.size()));
  return QV_S_OK;
}

// Which of as many equal parts as there are samples; the end has one of its own.
size_t CPathCurve::PartOf(float length) const {
  return static_cast<uint32_t>(std::clamp<double>(length, 0, 1) * static_cast<int32_t>(Length.size()));
}

CPathCurve::Place CPathCurve::FindLength(float length) const {
  if (std::isnan(length)) return {0, 0, 0};
  // The first sample behind the length. Mostly there is one in the part to pass, or none: that needs no
  // search.
  const size_t part = PartOf(length);
  size_t after = PartStart[part];
  const auto isPassed = [&] { return after < Length.size() && Length[after] <= length; };
  after += isPassed();
  if (isPassed()) {
    const auto begin = Length.begin() + static_cast<std::ptrdiff_t>(after);
    after = static_cast<size_t>(std::upper_bound(begin, Length.begin() + PartStart[part + 1], length) -
                                Length.begin());
  }
  const size_t found = after ? after - 1 : 0;
  if (Length[found] == length || Length.size() == 1) return {found, found, 0};
  const size_t before = std::min(found, Length.size() - 2);
  const float range = Length[before + 1] - Length[before];
  return {before, before + 1, range == 0 ? 0 : (length - Length[before]) / range};
}

CVector3<float> CPathCurve::PointOnLine(const Place& place) const {
  return LineXYZ[place.Before] * (1 - place.Fraction) + LineXYZ[place.After] * place.Fraction;
}

CVector3<float> CPathCurve::PointOnSpline(const Place& place) const {
  const float before = SampleRatio[place.Before], after = SampleRatio[place.After];
  return EvaluateSpline(before + place.Fraction * (after - before) + static_cast<float>(FirstControl()));
}

}  // namespace QV
