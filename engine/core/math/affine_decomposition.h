#pragma once

#include "engine/core/math/quaternion.h"

namespace QV {

// The steps by which MatrixToRts takes a matrix apart: M = S * Q, and S = U^T * diag(factors) * U.

struct PolarParts {
  CMatrix3 Stretch;   // S, symmetric
  CMatrix3 Rotation;  // Q, which also mirrors when the determinant is negative
  float Determinant;  // only its sign is M's own
};
[[nodiscard]] PolarParts SplitPolar(const CMatrix3& matrix);

struct StretchParts {
  CMatrix3 Axes;  // U, an axis a row
  CVector3<float> Factors;
};
[[nodiscard]] StretchParts DiagonalizeStretch(const CMatrix3& stretch);

// The same stretch can be told along many axes. Answers the rotation that takes the stretch's axes nearest to
// the identity when multiplied to them, and puts the factors in the order of the new axes.
[[nodiscard]] CQuaternion ClosestStretchRotation(CQuaternion stretch, CVector3<float>& factors);

}  // namespace QV
