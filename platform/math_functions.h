#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>

// The system's math on plain floats: 4x4 matrices row by row for row vectors, quaternions as x, y, z, w.
namespace QV::PlatformMath {

using Vector = std::array<float, 3>;
using Quaternion = std::array<float, 4>;
using Matrix = std::span<const float, 16>;
using MatrixOut = std::span<float, 16>;  // overlaps no input

// Four floats that are computed at once, each exactly as it would be alone.
using Float4 [[gnu::vector_size(16)]] = float;

using Double4 [[gnu::vector_size(32)]] = double;

inline Float4 Load4(const float* values) {
  Float4 four;
  std::memcpy(&four, values, sizeof four);
  return four;
}
inline void Store4(float* values, Float4 four) {
  std::memcpy(values, &four, sizeof four);
}

inline bool AllEqual(Float4 a, Float4 b) {
  const auto halves = std::bit_cast<std::array<uint64_t, 2>>(a != b);
  return (halves[0] | halves[1]) == 0;
}

inline Float4 MultiplyRow(Float4 row, Matrix m) {
  return row[0] * Load4(&m[0]) + row[1] * Load4(&m[4]) + row[2] * Load4(&m[8]) + row[3] * Load4(&m[12]);
}

// a * b: applies a first.
inline void Multiply(Matrix a, Matrix b, MatrixOut out) {
  for (size_t row = 0; row < 16; row += 4) Store4(&out[row], MultiplyRow(Load4(&a[row]), b));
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

// How much of two rotations a blend takes, from the cosine between them.
std::array<double, 2> SlerpShares(double cosine, float t);

// The same for rotations as near as most keys: sin(share * angle) / sin(angle) for both shares at once, as a
// series that is much faster and exact to a float above this cosine.
inline constexpr double SERIES_COSINE = 0.8;
inline std::array<double, 2> NearSlerpShares(double cosine, float t) {
  using Pair [[gnu::vector_size(16)]] = double;
  const Pair shares{1.0 - t, t};
  Pair sum{1, 1};
  const auto addTerm = [&](double i) {
    sum = 1 + (cosine - 1) * (shares * shares - i * i) * (1 / (i * (2 * i + 1))) * sum;
  };
  addTerm(6), addTerm(5), addTerm(4), addTerm(3), addTerm(2), addTerm(1);
  sum *= shares;
  return {sum[0], sum[1]};
}

// From a at t = 0 to b at t = 1, the shorter way round.
inline Quaternion Slerp(const Quaternion& a, const Quaternion& b, float t) {
  const Double4 from = __builtin_convertvector(Load4(a.data()), Double4),
                to = __builtin_convertvector(Load4(b.data()), Double4);
  const Double4 products = from * to;
  double cosine = products[0] + products[1] + products[2] + products[3];
  const double side = cosine < 0 ? -1 : 1;
  cosine *= side;
  const auto shares = cosine > SERIES_COSINE ? NearSlerpShares(cosine, t) : SlerpShares(cosine, t);
  return std::bit_cast<Quaternion>(__builtin_convertvector(shares[0] * from + side * shares[1] * to, Float4));
}

}  // namespace QV::PlatformMath
