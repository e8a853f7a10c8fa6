#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/trees/runtime/model/random.h"
#include "engine/trees/runtime/model/vector.h"

namespace Sylvrane {

// A setting that varies along a branch, a frond or the height of the tree: a curve through points, whose
// height from 0 to 1 is mapped onto [m_fMin, m_fMax]. Evaluating it only looks up a table, at positions from
// 0 to 1; positions outside take the value of the nearer end.
class stBezierSpline {
 public:
  struct SPoint {
    SylVec2 m_cPosition;
    SylVec2 m_cTangent;  // its direction counts, its length doesn't
    float m_fWeight = 0.0f;
  };

  stBezierSpline() = default;
  explicit stBezierSpline(std::string_view strText) { Parse(strText); }

  // Reads "BezierSpline min max variance { count x y tangent-x tangent-y weight ... }". Text that is no curve
  // leaves the points as they are.
  void Parse(std::string_view strText);
  std::string Save() const;

  bool HasPoints() const { return !m_vPoints.empty(); }
  float Evaluate(float fPosition) const { return Scale(Height(fPosition)); }
  // Both draw one random number, even where the variance is 0. The variance counts in full, or in proportion
  // to the curve's height.
  float EvaluateWithVariance(float fPosition, bool bScaleByHeight, SylRandomSource& cRandom) const;
  float VarianceAt(float fPosition, SylRandomSource& cRandom) const;

  float m_fMin = 0.0f;
  float m_fMax = 1.0f;
  float m_fVariance = 0.0f;

 private:
  float Height(float fPosition) const;
  float Scale(float fHeight) const { return m_fMin + fHeight * (m_fMax - m_fMin); }
  std::vector<SylVec2> Trace() const;
  void CreateEvenlySpacedPoints();

  std::vector<SPoint> m_vPoints;
  // The heights at even steps, which copies share; none until the curve has had two points.
  std::shared_ptr<const float[]> m_pValues;
};

}  // namespace Sylvrane
