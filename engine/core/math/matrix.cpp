/*
 * Multiplies, inverts and builds matrices, and splits a 4x4 one into rotation, translation and
 * scale. The 3x3 work is done here on the nine floats, the 4x4 inverse in PlatformMath. Since
 * points are row vectors, the split reads the scale of an axis off as the length of a row.
 */
#include "engine/core/math/matrix.h"

#include "engine/core/math/angle.h"
#include "engine/core/math/rounding.h"

namespace QV {

CMatrix3 MultiplyMatrix3(const CMatrix3& a, const CMatrix3& b) {
  CMatrix3 product;
  for (int row = 0; row < 3; ++row) product.SetRow(row, MultiplyVector3Matrix3(a.Row(row), b));
  return product;
}

CMatrix3 TransposeMatrix3(const CMatrix3& matrix) {
  const auto& m = matrix.m;
  return {{m[0], m[3], m[6], m[1], m[4], m[7], m[2], m[5], m[8]}};
}

CMatrix3 InverseMatrix3(const CMatrix3& matrix) {
  const auto& m = matrix.m;
  CMatrix3 inverse{{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                    m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                    m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7], m[0] * m[4] - m[1] * m[3]}};
  // The entries above are the cofactors, already transposed, so row 0 times column 0 gives the
  // determinant. A diagonal of 2, 4, 5 has 20, 10, 8 there and a determinant of 40, so the inverse
  // is 0.5, 0.25, 0.2.
  const float determinant = m[0] * inverse.m[0] + m[1] * inverse.m[3] + m[2] * inverse.m[6];
  if (IsNearZero(determinant)) return CMatrix3::ZERO;
  const float factor = 1.0f / determinant;
  for (float& element : inverse.m) element *= factor;
  return inverse;
}

CMatrix3 Matrix3FromAxisAngle(const CVector3<float>& unitAxis, float angle) {
  const auto [x, y, z] = unitAxis;
  // Laid out for row vectors: a quarter turn about Z has c = 0 and s = 1, which makes row 0 (0, 1,
  // 0), so X goes to Y.
  const float c = CosF(angle), s = SinF(angle), t = 1.0f - c;
  return {{c + t * x * x, s * z + t * x * y, t * x * z - s * y,  //
           t * x * y - s * z, c + t * y * y, s * x + t * y * z,  //
           t * x * z + s * y, t * y * z - s * x, c + t * z * z}};
}

CMatrix4 MatrixInverse(const CMatrix4& matrix, float* determinant) {
  CMatrix4 inverse;
  const float answer = PlatformMath::Inverse(matrix.m, inverse.m);
  if (determinant) *determinant = answer;
  return inverse;
}

CMatrix3 Matrix4GetRotation3(const CMatrix4& matrix) {
  const auto& m = matrix.m;
  return {{m[0], m[1], m[2], m[4], m[5], m[6], m[8], m[9], m[10]}};
}

void Matrix4SetRotation3(CMatrix4& matrix, const CMatrix3& rotation) {
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) matrix(row, column) = rotation(row, column);
  }
}

ScaledMatrixParts DecomposeMatrixToRotation(const CMatrix4& matrix) {
  const CMatrix3 linear = Matrix4GetRotation3(matrix);
  const CVector3<float> rows[] = {linear.Row(0), linear.Row(1), linear.Row(2)};
  const float determinant = rows[0].Dot(rows[1].Cross(rows[2]));
  const float sign = determinant > 0 ? 1.0f : determinant < 0 ? -1.0f : 0.0f;

  ScaledMatrixParts parts;
  parts.Translation = matrix.Translation();
  // Dividing by three negative scales turns a mirrored matrix into a proper rotation: a diagonal
  // of -2, 3, 4 gives scale -2, -3, -4 and a rotation diagonal of 1, -1, -1.
  parts.Scale = CVector3<float>{rows[0].Length(), rows[1].Length(), rows[2].Length()} * sign;
  // Returns before the divisions, as a row may have length 0; Rotation is still the identity.
  if (sign == 0) return parts;
  parts.Rotation.SetRow(0, rows[0] * (1.0f / parts.Scale.x));
  parts.Rotation.SetRow(1, rows[1] * (1.0f / parts.Scale.y));
  parts.Rotation.SetRow(2, rows[2] * (1.0f / parts.Scale.z));
  return parts;
}

}  // namespace QV
