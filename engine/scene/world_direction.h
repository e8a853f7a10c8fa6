#pragma once

#include "engine/core/math/matrix.h"

namespace QV {

// Turns normals as the matrix turns their surface; ZERO when the determinant is near zero.
[[nodiscard]] inline CMatrix3 Matrix3InverseTranspose(const CMatrix3& matrix) {
  return TransposeMatrix3(InverseMatrix3(matrix));
}

// Where a direction of an object points in the world, in unit length. A flat object has no directions: zero.
[[nodiscard]] inline CVector3<float> DirectionToWorld(const CVector3<float>& direction,
                                                      const CMatrix4& worldMatrix) {
  const CMatrix3 normals = Matrix3InverseTranspose(Matrix4GetRotation3(worldMatrix));
  CVector3<float> turned = MultiplyVector3Matrix3(direction, normals);
  turned.Normalize();
  return turned;
}

}  // namespace QV
