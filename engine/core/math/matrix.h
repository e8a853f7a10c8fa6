#pragma once

#include "engine/core/math/vector.h"
#include "platform/math_functions.h"

namespace QV {

// Matrices are stored row by row and act on row vectors: a point p becomes p * M, and A * B applies A first.
// A new matrix is the identity.

// A rotation, a scale or any other linear map.
struct CMatrix3 {
  float m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

  static const CMatrix3 IDENTITY, ZERO;

  constexpr float& operator()(int row, int column) { return m[3 * row + column]; }
  constexpr float operator()(int row, int column) const { return m[3 * row + column]; }

  constexpr CVector3<float> Row(int row) const { return {m[3 * row], m[3 * row + 1], m[3 * row + 2]}; }
  constexpr void SetRow(int row, const CVector3<float>& v) {
    m[3 * row] = v.x;
    m[3 * row + 1] = v.y;
    m[3 * row + 2] = v.z;
  }

  friend constexpr bool operator==(const CMatrix3&, const CMatrix3&) = default;
};

// A linear map in the upper left 3x3 and a translation in row 3; column 3 is 0, 0, 0, 1.
struct CMatrix4 {
  float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

  static const CMatrix4 IDENTITY, ZERO;

  constexpr float& operator()(int row, int column) { return m[4 * row + column]; }
  constexpr float operator()(int row, int column) const { return m[4 * row + column]; }

  constexpr CVector3<float> Translation() const { return {m[12], m[13], m[14]}; }
  constexpr void SetTranslation(const CVector3<float>& v) {
    m[12] = v.x;
    m[13] = v.y;
    m[14] = v.z;
  }

  friend constexpr bool operator==(const CMatrix4&, const CMatrix4&) = default;
};

inline constexpr CMatrix3 CMatrix3::IDENTITY{};
inline constexpr CMatrix3 CMatrix3::ZERO{{}};
inline constexpr CMatrix4 CMatrix4::IDENTITY{};
inline constexpr CMatrix4 CMatrix4::ZERO{{}};

static_assert(sizeof(CMatrix3) == 36 && std::is_trivially_copyable_v<CMatrix3>);
static_assert(sizeof(CMatrix4) == 64 && std::is_trivially_copyable_v<CMatrix4>);

[[nodiscard]] CMatrix3 MultiplyMatrix3(const CMatrix3& a, const CMatrix3& b);
[[nodiscard]] CMatrix3 TransposeMatrix3(const CMatrix3& matrix);
[[nodiscard]] CMatrix3 InverseMatrix3(const CMatrix3& matrix);  // ZERO when the determinant is near zero
[[nodiscard]] CMatrix3 Matrix3FromAxisAngle(const CVector3<float>& unitAxis, float angle);

constexpr CVector3<float> MultiplyVector3Matrix3(const CVector3<float>& v, const CMatrix3& matrix) {
  const auto& m = matrix.m;
  return {v.x * m[0] + v.y * m[3] + v.z * m[6], v.x * m[1] + v.y * m[4] + v.z * m[7],
          v.x * m[2] + v.y * m[5] + v.z * m[8]};
}

[[nodiscard]] inline CMatrix4 MatrixMultiply(const CMatrix4& a, const CMatrix4& b) {
  CMatrix4 product;
  PlatformMath::Multiply(a.m, b.m, product.m);
  return product;
}

// A singular matrix has no inverse: the answer is then the identity, and the determinant 0.
[[nodiscard]] CMatrix4 MatrixInverse(const CMatrix4& matrix, float* determinant = nullptr);

// The point (p, 1) * matrix, divided by its fourth component.
[[nodiscard]] inline CVector3<float> Vec3TransformCoord(const CVector3<float>& p, const CMatrix4& matrix) {
  const auto [x, y, z] = PlatformMath::TransformCoord({p.x, p.y, p.z}, matrix.m);
  return {x, y, z};
}

// The upper left 3x3, whatever it holds.
[[nodiscard]] CMatrix3 Matrix4GetRotation3(const CMatrix4& matrix);
void Matrix4SetRotation3(CMatrix4& matrix, const CMatrix3& rotation);

// Scales the rotation's rows, then translates.
[[nodiscard]] constexpr CMatrix4 ComposeScaledMatrix(const CMatrix3& rotation,
                                                     const CVector3<float>& translation,
                                                     const CVector3<float>& scale) {
  const CVector3<float> x = rotation.Row(0) * scale.x, y = rotation.Row(1) * scale.y,
                        z = rotation.Row(2) * scale.z;
  return {
      {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, translation.x, translation.y, translation.z, 1}};
}

struct ScaledMatrixParts {
  CMatrix3 Rotation;
  CVector3<float> Translation;
  CVector3<float> Scale;  // all three negative when the matrix mirrors
};

// Undoes ComposeScaledMatrix. A singular matrix gives scale 0 and no rotation.
[[nodiscard]] ScaledMatrixParts DecomposeMatrixToRotation(const CMatrix4& matrix);

}  // namespace QV
