/*
 * Takes a 3x3 matrix apart into a rotation, stretch axes and a factor along each. SplitPolar finds
 * the rotation by iteration, or out of mirrors when the determinant is zero, and leaves a
 * symmetric stretch. DiagonalizeStretch turns that into axes and factors by plane rotations.
 * ClosestStretchRotation takes the axes as a quaternion and picks, among equivalent descriptions,
 * the one nearest to the identity, reordering the caller's factors to match. The steps build on
 * exact values: SplitPolar sets tiny entries to zero, DiagonalizeStretch skips zeros, and
 * ClosestStretchRotation compares with the exact identity.
 */
#include "engine/core/math/affine_decomposition.h"

#include <array>
#include <cmath>
#include <limits>
#include <utility>

#include "engine/core/math/rounding.h"

namespace QV {
namespace {

CVector3<float> Column(const CMatrix3& matrix, int c) {
  return {matrix(0, c), matrix(1, c), matrix(2, c)};
}

CMatrix3 CofactorMatrix3(const CMatrix3& matrix) {
  CMatrix3 cofactors;
  // Taking the other two rows in cyclic order gives the cofactors their signs without a separate
  // step.
  for (int i = 0; i < 3; ++i) cofactors.SetRow(i, matrix.Row((i + 1) % 3).Cross(matrix.Row((i + 2) % 3)));
  return cofactors;
}

float MaxRowSumNorm(const CMatrix3& matrix) {
  float norm = 0;
  for (int i = 0; i < 3; ++i) {
    norm = std::max(norm, std::abs(matrix(i, 0)) + std::abs(matrix(i, 1)) + std::abs(matrix(i, 2)));
  }
  return norm;
}

float MaxColumnSumNorm(const CMatrix3& matrix) {
  return MaxRowSumNorm(TransposeMatrix3(matrix));
}

// The column of the entry of largest magnitude, -1 in a zero matrix.
int LargestEntryColumn(const CMatrix3& matrix) {
  int column = -1;
  float largest = 0;
  for (int i = 0; i < 9; ++i) {
    if (std::abs(matrix.m[i]) <= largest) continue;
    largest = std::abs(matrix.m[i]);
    column = i % 3;
  }
  return column;
}

// The mirror that takes v to the Z axis.
CVector3<float> HouseholderVector(const CVector3<float>& v) {
  const float length = v.Length();
  // The length is added with the sign of v.z, so the two never cancel; (0, 0, 1) therefore lands
  // on -Z. The scaling makes u·u equal 2, which lets a reflection be v - u(u·v). v must not be
  // zero.
  const CVector3<float> u{v.x, v.y, v.z + (v.z < 0 ? -length : length)};
  return u * std::sqrt(2 / u.Dot(u));
}

void ReflectEachRow(CMatrix3& matrix, const CVector3<float>& u) {
  for (int i = 0; i < 3; ++i) matrix.SetRow(i, matrix.Row(i) - u * u.Dot(matrix.Row(i)));
}

void ReflectEachColumn(CMatrix3& matrix, const CVector3<float>& u) {
  CMatrix3 transposed = TransposeMatrix3(matrix);
  ReflectEachRow(transposed, u);
  matrix = TransposeMatrix3(transposed);
}

CMatrix3 Rank1Rotation(CMatrix3 matrix) {
  const int column = LargestEntryColumn(matrix);
  if (column < 0) return CMatrix3::IDENTITY;
  const CVector3<float> u1 = HouseholderVector(Column(matrix, column));
  ReflectEachColumn(matrix, u1);
  const CVector3<float> u2 = HouseholderVector(matrix.Row(2));
  ReflectEachRow(matrix, u2);

  CMatrix3 rotation;
  // The mirrors have left a single entry, at (2, 2). If it is negative, two signs flip together: a
  // half turn about Y, where one sign alone would be a mirror. Each mirror is its own inverse, so
  // applying both again leads back to the original axes.
  if (matrix(2, 2) < 0) rotation(2, 2) = rotation(0, 0) = -1;
  ReflectEachColumn(rotation, u1);
  ReflectEachRow(rotation, u2);
  return rotation;
}

CMatrix3 Rank2Rotation(CMatrix3 matrix, const CMatrix3& cofactors) {
  const int column = LargestEntryColumn(cofactors);
  // Cofactors that are all zero mean that the rank is below 2.
  if (column < 0) return Rank1Rotation(matrix);
  // The cofactor columns are normal to the plane that the matrix's columns span, so taking one to
  // Z clears the bottom row. The second mirror clears the last column in the same way.
  const CVector3<float> u1 = HouseholderVector(Column(cofactors, column));
  ReflectEachColumn(matrix, u1);
  const CVector3<float> u2 = HouseholderVector(matrix.Row(0).Cross(matrix.Row(1)));
  ReflectEachRow(matrix, u2);

  // What is left is a map of the plane. Where it mirrors, turning the lost axis over makes a rotation of it.
  const float w = matrix(0, 0), x = matrix(0, 1), y = matrix(1, 0), z = matrix(1, 1);
  const bool mirrors = !(w * z > x * y);
  // The rotation nearest to the 2x2 rest. With w = -1, z = 1 and x = y = 0 it mirrors: c becomes 1
  // and s 0, which gives the diagonal -1, 1, -1, a half turn about Y.
  float c = mirrors ? z - w : z + w;
  float s = mirrors ? y + x : y - x;
  const float d = std::sqrt(c * c + s * s);
  c /= d;
  s /= d;
  CMatrix3 rotation =
      mirrors ? CMatrix3{{-c, s, 0, s, c, 0, 0, 0, -1}} : CMatrix3{{c, -s, 0, s, c, 0, 0, 0, 1}};
  ReflectEachColumn(rotation, u1);
  ReflectEachRow(rotation, u2);
  return rotation;
}

}  // namespace

PolarParts SplitPolar(const CMatrix3& matrix) {
  constexpr float TOLERANCE = 1e-6f;
  CMatrix3 q = matrix;
  float columnNorm = MaxColumnSumNorm(q), rowNorm = MaxRowSumNorm(q);
  float determinant, change;
  do {
    const CMatrix3 cofactors = CofactorMatrix3(q);
    determinant = q.Row(0).Dot(cofactors.Row(0));
    // Without an inverse the iteration can't go on.
    if (determinant == 0) {
      q = Rank2Rotation(matrix, cofactors);
      break;
    }
    const float cofactorNorms = MaxColumnSumNorm(cofactors) * MaxRowSumNorm(cofactors);
    // Scales q towards the size of a rotation, so that fewer rounds are needed.
    const float gamma = std::sqrt(std::sqrt(cofactorNorms / (columnNorm * rowNorm)) / std::abs(determinant));
    CMatrix3 difference;
    for (int i = 0; i < 9; ++i) {
      // Cofactors over the determinant are the inverse transpose, and a rotation equals its own,
      // so averaging the two settles on one. For twice the identity the cofactors are 4, the
      // determinant 8 and gamma 0.5: next is 0.5 + 0.5 = 1 at once.
      const float next = gamma * 0.5f * q.m[i] + 0.5f / (gamma * determinant) * cofactors.m[i];
      difference.m[i] = q.m[i] - next;
      q.m[i] = next;
    }
    columnNorm = MaxColumnSumNorm(q);
    rowNorm = MaxRowSumNorm(q);
    change = MaxColumnSumNorm(difference);
  } while (change > columnNorm * TOLERANCE);

  CMatrix3 stretch = MultiplyMatrix3(matrix, TransposeMatrix3(q));
  for (int i = 0; i < 3; ++i) {
    for (int j = i; j < 3; ++j) {
      // The product is symmetric but for rounding, which the mean evens out.
      float mean = 0.5f * (stretch(i, j) + stretch(j, i));
      if (std::abs(mean) < std::numeric_limits<float>::epsilon()) mean = 0;
      stretch(i, j) = stretch(j, i) = mean;
    }
  }
  return {stretch, q, determinant};
}

StretchParts DiagonalizeStretch(const CMatrix3& stretch) {
  constexpr int MOST_SWEEPS = 20;
  constexpr int NEXT[] = {1, 2, 0};
  CMatrix3 axes;
  double diagonal[] = {stretch(0, 0), stretch(1, 1), stretch(2, 2)};
  // off[i] lies between the two axes other than i: i = 2 pairs p = 0 with q = 1.
  double off[] = {stretch(1, 2), stretch(2, 0), stretch(0, 1)};
  for (int sweep = 0; sweep < MOST_SWEEPS; ++sweep) {
    if (std::abs(off[0]) + std::abs(off[1]) + std::abs(off[2]) == 0) break;
    for (int i = 2; i >= 0; --i) {
      if (off[i] == 0) continue;
      const int p = NEXT[i], q = NEXT[p];
      const double h = diagonal[q] - diagonal[p];
      double t;
      // For an entry this small beside h, off / h is what the full formula comes to, without
      // squaring a huge theta.
      if (std::abs(h) + 100 * std::abs(off[i]) == std::abs(h)) {
        t = off[i] / h;
      } else {
        const double theta = 0.5 * h / off[i];
        // The smaller of two possible tangents, so a turn is at most 45 degrees. Diagonals 1 and 1
        // with 1 between them give theta 0 and t 1, and the diagonals become 0 and 2.
        t = 1 / (std::abs(theta) + std::sqrt(theta * theta + 1));
        if (theta < 0) t = -t;
      }
      const double c = 1 / std::sqrt(t * t + 1), s = t * c, tau = s / (c + 1);
      diagonal[p] -= t * off[i];
      diagonal[q] += t * off[i];
      off[i] = 0;
      // Both updates need the old off[q].
      const double before = off[q];
      off[q] -= s * (off[p] + tau * off[q]);
      off[p] += s * (before - tau * off[p]);
      for (int j = 0; j < 3; ++j) {
        const double a = axes(p, j), b = axes(q, j);
        axes(p, j) = static_cast<float>(a - s * (b + tau * a));
        axes(q, j) = static_cast<float>(b + s * (a - tau * b));
      }
    }
  }
  const auto factor = [&](int i) { return static_cast<float>(diagonal[i]); };
  return {axes, {factor(0), factor(1), factor(2)}};
}

namespace {

constexpr float ROOT_HALF = 0.70710677f;

// With two equal factors, their plane can turn freely: the third axis decides. The turn brings it to Z.
CQuaternion ClosestFreeRotation(CQuaternion q, const CQuaternion& turn, CVector3<float>& k) {
  q = ConjugateQuaternion(q);
  const double x = q.x, y = q.y, z = q.z, w = q.w;
  // Half the third axis's components along Z, X and Y. The largest one names the main axis that it
  // is nearest to.
  const double signedSizes[] = {z * z + w * w - 0.5, x * z - y * w, y * z + x * w};
  const double sizes[] = {std::abs(signedSizes[0]), std::abs(signedSizes[1]), std::abs(signedSizes[2])};
  const int win = sizes[0] > sizes[1] ? (sizes[0] > sizes[2] ? 0 : 2) : (sizes[1] > sizes[2] ? 1 : 2);
  const bool negative = signedSizes[win] < 0;

  constexpr CQuaternion CHOICES[3][2] = {{{0, 0, 0, 1}, {1, 0, 0, 0}},
                                         {{0.5f, 0.5f, 0.5f, 0.5f}, {0.5f, 0.5f, -0.5f, -0.5f}},
                                         {{0.5f, 0.5f, 0.5f, -0.5f}, {-0.5f, 0.5f, -0.5f, -0.5f}}};
  CQuaternion p = CHOICES[win][negative];
  // The lone factor follows its axis: (a, a, b) becomes (b, a, a) for X and (a, b, a) for Y.
  if (win == 1) k = {k.z, k.x, k.y};
  if (win == 2) k = {k.y, k.z, k.x};

  const CQuaternion e = MultiplyQuaternion(q, p);
  // s is the length of (e.z, e.w), so the quotients make a unit quaternion about Z, the turn that
  // the equal factors leave open.
  const double s = std::sqrt(sizes[win] + 0.5);
  p = MultiplyQuaternion(p, {0, 0, static_cast<float>(-e.z / s), static_cast<float>(e.w / s)});
  return MultiplyQuaternion(turn, ConjugateQuaternion(p));
}

// With three different factors, only the 24 rotations that permute the axes are open.
CQuaternion ClosestAxisPermutation(const CQuaternion& q, CVector3<float>& k) {
  const std::array<float, 4> components{q.x, q.y, q.z, q.w};
  std::array<double, 4> size;
  std::array<double, 4> sign;
  bool odd = false;
  for (int i = 0; i < 4; ++i) {
    size[i] = std::abs(components[i]);
    sign[i] = components[i] < 0 ? -1 : 1;
    odd ^= components[i] < 0;
  }
  // The two largest components.
  int low = size[0] > size[1] ? 0 : 1;
  int high = size[2] > size[3] ? 2 : 3;
  // An index ^ 1 is its partner in the pair: the loser of one pair is measured against the winner
  // of the other.
  if (size[low] > size[high]) {
    if (size[low ^ 1] > size[high]) {
      high = low;
      low ^= 1;
    } else {
      std::swap(high, low);
    }
  } else if (size[high ^ 1] > size[low]) {
    low = high ^ 1;
  }

  constexpr double ROOT = 0.7071067811865476;
  // The dot products of q with the nearest rotation of each kind; the largest wins. For (0, 0,
  // 0.6, 0.8) they are 0.7, 0.99 and 0.8: a quarter turn about Z.
  const double all = (size[0] + size[1] + size[2] + size[3]) * 0.5;
  const double two = (size[high] + size[low]) * ROOT;
  const double one = size[high];
  std::array<double, 4> p{};
  if (all > two && all > one) {
    for (int i = 0; i < 4; ++i) p[i] = sign[i] * 0.5;
    k = odd ? CVector3<float>{k.y, k.z, k.x} : CVector3<float>{k.z, k.x, k.y};
  } else if (all <= two && two > one) {
    p[high] = sign[high] * ROOT;
    p[low] = sign[low] * ROOT;
    if (low > high) std::swap(low, high);
    // With w in the pair this is a quarter turn about axis low, which swaps the other two: low = 2
    // yields 0 and 1. Otherwise it is a half turn about a diagonal, which swaps the pair itself.
    if (high == 3) {
      high = (low + 1) % 3;
      low = 3 - high - low;
    }
    std::array<float, 3> factors{k.x, k.y, k.z};
    std::swap(factors[high], factors[low]);
    k = {factors[0], factors[1], factors[2]};
  } else {
    p[high] = sign[high];
  }
  return {static_cast<float>(-p[0]), static_cast<float>(-p[1]), static_cast<float>(-p[2]),
          static_cast<float>(p[3])};
}

}  // namespace

CQuaternion ClosestStretchRotation(CQuaternion stretch, CVector3<float>& factors) {
  auto& k = factors;
  // Rounding sets equal factors a little apart, and then turns their axes at random.
  const bool isTurned = !(stretch == CQuaternion::IDENTITY);
  const float tolerance = isTurned ? ZERO_TOLERANCE * k.Length() : 0;
  const auto areEqual = [tolerance](float a, float b) { return std::abs(a - b) <= tolerance; };
  // A uniform stretch has no axes of its own, so its rotation can be undone entirely.
  if (areEqual(k.x, k.y) && areEqual(k.x, k.z)) return ConjugateQuaternion(stretch);
  if (areEqual(k.x, k.y)) return ClosestFreeRotation(stretch, CQuaternion::IDENTITY, k);
  if (areEqual(k.x, k.z)) {
    constexpr CQuaternion TURN{ROOT_HALF, 0, 0, ROOT_HALF};
    // Puts the lone factor last, as ClosestFreeRotation expects: (a, b, a) becomes (a, a, b), and
    // TURN moves the axes along.
    std::swap(k.y, k.z);
    return ClosestFreeRotation(MultiplyQuaternion(stretch, TURN), TURN, k);
  }
  if (areEqual(k.y, k.z)) {
    constexpr CQuaternion TURN{0, ROOT_HALF, 0, ROOT_HALF};
    std::swap(k.x, k.z);
    return ClosestFreeRotation(MultiplyQuaternion(stretch, TURN), TURN, k);
  }
  return ClosestAxisPermutation(stretch, k);
}

}  // namespace QV
