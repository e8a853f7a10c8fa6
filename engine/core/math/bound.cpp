/*
 * Fits a new axis-aligned box around the eight transformed corners, so a turned box can grow.
 */
#include "engine/core/math/bound.h"

namespace QV {

CBound CBound::Transformed(const CMatrix4& matrix) const {
  auto corners = MakeBoxCorners(Minimum, Maximum);
  for (auto& corner : corners) corner = Vec3TransformCoord(corner, matrix);
  CBound bound;
  bound.SetFromPoints(corners);
  return bound;
}

}  // namespace QV
