#pragma once

#include <algorithm>
#include <array>
#include <span>

// The system's math on plain floats: 4x4 matrices row by row for row vectors, quaternions as x, y, z, w.
namespace QV::PlatformMath {

using Vector = std::array<float, 3>;
using Quaternion = std::array<float, 4>;
using Matrix = std::span<const float, 16>;
using MatrixOut = std::span<float, 16>;  // overlaps no input

// a * b: applies a first.
inline void Multiply(Matrix a, Matrix b, MatrixOut out) {
  for (int row = 0; row < 16; row += 4) {
    std::array<float, 4> sums;  // apart from the output, so that the compiler may compute all four at once
    for (int i = 0; i < 4; ++i) {
      sums[i] = a[row] * b[i] + a[row + 1] * b[4 + i] + a[row + 2] * b[8 + i] + a[row + 3] * b[12 + i];
    }
    std::ranges::copy(sums, out.begin() + row);
  }
}

// Answers the determinant. When that is 0, the output is left as it was.
float Inverse(Matrix m, MatrixOut out);

// The point (p, 1) * m, divided by its fourth component.
inline Vector TransformCoord(const Vector& p, Matrix m) {
  const auto column = [&](int c) { return p[0] * m[c] + p[1] * m[4 + c] + p[2] * m[8 + c] + m[12 + c]; };
  const Vector point{column(0), column(1), column(2)};
  const float w = column(3);
  return w == 1 ? point : Vector{point[0] / w, point[1] / w, point[2] / w};
}

// The rotation about an axis of any length by an angle in radians.
Quaternion RotationAxis(const Vector& axis, float angle);

// The rotation of a 3x3 matrix.
Quaternion RotationMatrix(std::span<const float, 9> m);

// From a at t = 0 to b at t = 1, the shorter way round.
Quaternion Slerp(const Quaternion& a, const Quaternion& b, float t);

}  // namespace QV::PlatformMath
