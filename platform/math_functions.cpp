#include "platform/math_functions.h"

#include <cmath>

namespace QV::PlatformMath {

float Inverse(Matrix m, MatrixOut out) {
  const auto minor = [&](int row, int a, int b) {  // of two neighbouring rows
    const double p = m[row + a], q = m[row + b], r = m[row + 4 + a], s = m[row + 4 + b];
    return p * s - q * r;
  };
  const double u01 = minor(0, 0, 1), u02 = minor(0, 0, 2), u03 = minor(0, 0, 3);
  const double u12 = minor(0, 1, 2), u13 = minor(0, 1, 3), u23 = minor(0, 2, 3);
  const double l01 = minor(8, 0, 1), l02 = minor(8, 0, 2), l03 = minor(8, 0, 3);
  const double l12 = minor(8, 1, 2), l13 = minor(8, 1, 3), l23 = minor(8, 2, 3);

  const double determinant = u01 * l23 - u02 * l13 + u03 * l12 + u12 * l03 - u13 * l02 + u23 * l01;
  const float rounded = static_cast<float>(determinant);
  if (rounded == 0) return 0;

  const double adjugate[] = {
      m[5] * l23 - m[6] * l13 + m[7] * l12,     -m[1] * l23 + m[2] * l13 - m[3] * l12,
      m[13] * u23 - m[14] * u13 + m[15] * u12,  -m[9] * u23 + m[10] * u13 - m[11] * u12,
      -m[4] * l23 + m[6] * l03 - m[7] * l02,    m[0] * l23 - m[2] * l03 + m[3] * l02,
      -m[12] * u23 + m[14] * u03 - m[15] * u02, m[8] * u23 - m[10] * u03 + m[11] * u02,
      m[4] * l13 - m[5] * l03 + m[7] * l01,     -m[0] * l13 + m[1] * l03 - m[3] * l01,
      m[12] * u13 - m[13] * u03 + m[15] * u01,  -m[8] * u13 + m[9] * u03 - m[11] * u01,
      -m[4] * l12 + m[5] * l02 - m[6] * l01,    m[0] * l12 - m[1] * l02 + m[2] * l01,
      -m[12] * u12 + m[13] * u02 - m[14] * u01, m[8] * u12 - m[9] * u02 + m[10] * u01};
  for (int i = 0; i < 16; ++i) out[i] = static_cast<float>(adjugate[i] / determinant);
  return rounded;
}

Quaternion RotationAxis(const Vector& axis, float angle) {
  const double x = axis[0], y = axis[1], z = axis[2];
  const double length = std::sqrt(x * x + y * y + z * z);
  if (length == 0) return {0, 0, 0, 1};
  const double half = angle * 0.5, factor = std::sin(half) / length;
  return {static_cast<float>(x * factor), static_cast<float>(y * factor), static_cast<float>(z * factor),
          static_cast<float>(std::cos(half))};
}

Quaternion RotationMatrix(std::span<const float, 9> m) {
  // The root is taken of the component that is surely not small; the others follow from sums across the
  // diagonal.
  if (const float trace = m[0] + m[4] + m[8]; trace > 0) {
    const float s = 2 * std::sqrt(trace + 1);
    return {(m[5] - m[7]) / s, (m[6] - m[2]) / s, (m[1] - m[3]) / s, s / 4};
  }
  const int i = m[0] > m[4] ? (m[0] > m[8] ? 0 : 2) : (m[4] > m[8] ? 1 : 2);
  const int j = (i + 1) % 3, k = (i + 2) % 3;
  const auto at = [&](int row, int column) { return m[3 * row + column]; };
  const float s = 2 * std::sqrt(1 + at(i, i) - at(j, j) - at(k, k));
  Quaternion q;
  q[i] = s / 4;
  q[j] = (at(i, j) + at(j, i)) / s;
  q[k] = (at(i, k) + at(k, i)) / s;
  q[3] = (at(j, k) - at(k, j)) / s;
  return q;
}

std::array<double, 2> SlerpShares(double cosine, float t) {
  const double part = t * std::acos(cosine);
  const double fromB = std::sin(part) / std::sqrt(1 - cosine * cosine);
  return {std::cos(part) - cosine * fromB, fromB};
}

}  // namespace QV::PlatformMath
