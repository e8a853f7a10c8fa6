/*
 * Supplies the small value types for points, directions, scales and colours, with their
 * arithmetic, constants and component-wise helpers. The compound operators are built on the plain
 * ones, so a change to a plain operator reaches both. Lengths are worked out in double, the other
 * arithmetic in the component type. Equality is exact, without a tolerance: NaN differs from
 * itself, and -0 equals 0.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace QV {

// A point or direction in the plane.
struct CVector2 {
  float x = 0, y = 0;

  float Dot(const CVector2& v) const { return x * v.x + y * v.y; }
  float Length() const {
    return static_cast<float>(std::hypot(static_cast<double>(x), static_cast<double>(y)));
  }

  friend constexpr bool operator==(const CVector2&, const CVector2&) = default;
  friend constexpr CVector2 operator+(const CVector2& a, const CVector2& b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr CVector2 operator-(const CVector2& a, const CVector2& b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr CVector2 operator*(const CVector2& v, float s) { return {v.x * s, v.y * s}; }
};

// A point, direction, scale or RGB colour: the vector of the whole engine.
template <typename T>
struct CVector3 {
  T x = 0, y = 0, z = 0;

  static const CVector3 ZERO, ONE, UNIT_X, UNIT_Y, UNIT_Z, UNIT_XY;

  constexpr T Dot(const CVector3& v) const { return x * v.x + y * v.y + z * v.z; }
  // Right-handed: UNIT_X x UNIT_Y is UNIT_Z, and swapping the two vectors flips the sign. Parallel
  // vectors give zero.
  constexpr CVector3 Cross(const CVector3& v) const {
    return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
  }

  T Length() const {
    // In float the square of 1e20 would overflow to infinity and that of 1e-30 vanish; double
    // holds both.
    const double dx = x, dy = y, dz = z;
    return static_cast<T>(std::sqrt(dx * dx + dy * dy + dz * dz));
  }

  // Makes the length 1 and answers what it was; a zero vector stays as it is.
  T Normalize() {
    const T length = Length();
    // The test spares a zero vector the 0 / 0 that would fill it with NaN.
    if (length != 0) *this = {x / length, y / length, z / length};
    return length;
  }

  constexpr CVector3& operator+=(const CVector3& v) { return *this = *this + v; }
  constexpr CVector3& operator-=(const CVector3& v) { return *this = *this - v; }
  constexpr CVector3& operator*=(T s) { return *this = *this * s; }
  constexpr CVector3 operator-() const { return {-x, -y, -z}; }

  friend constexpr bool operator==(const CVector3&, const CVector3&) = default;
  friend constexpr CVector3 operator+(const CVector3& a, const CVector3& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
  }
  friend constexpr CVector3 operator-(const CVector3& a, const CVector3& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
  }
  friend constexpr CVector3 operator*(const CVector3& v, T s) { return {v.x * s, v.y * s, v.z * s}; }
};

// Defined out here because the class is not yet complete inside its own body; inline lets many
// sources include the header.
template <typename T>
inline constexpr CVector3<T> CVector3<T>::ZERO{0, 0, 0};
template <typename T>
inline constexpr CVector3<T> CVector3<T>::ONE{1, 1, 1};
template <typename T>
inline constexpr CVector3<T> CVector3<T>::UNIT_X{1, 0, 0};
template <typename T>
inline constexpr CVector3<T> CVector3<T>::UNIT_Y{0, 1, 0};
template <typename T>
inline constexpr CVector3<T> CVector3<T>::UNIT_Z{0, 0, 1};
template <typename T>
inline constexpr CVector3<T> CVector3<T>::UNIT_XY{1, 1, 0};

struct CVector4 {
  float x = 0, y = 0, z = 0, w = 0;

  friend constexpr bool operator==(const CVector4&, const CVector4&) = default;
};

struct CColor {
  float r = 0, g = 0, b = 0, a = 0;

  static const CColor CLEAR, WHITE;

  friend constexpr bool operator==(const CColor&, const CColor&) = default;
};

inline constexpr CColor CColor::CLEAR{0, 0, 0, 0};
inline constexpr CColor CColor::WHITE{1, 1, 1, 1};

inline constexpr CVector2 VECTOR2_ZERO{0, 0};
inline constexpr CVector2 VECTOR2_ONE{1, 1};
inline constexpr CVector4 VECTOR4_ZERO{0, 0, 0, 0};
inline constexpr CVector3<float> RGB_BLACK{0, 0, 0};
inline constexpr CVector3<float> RGB_WHITE{1, 1, 1};
inline constexpr CVector3<float> RGB_BLUE{0, 0, 1};

// The lower and the upper corner of the box around two points.
constexpr CVector2 MinVector(const CVector2& a, const CVector2& b) {
  // Works on each component alone, so the result may be neither point: (1, 5) and (3, 2) give (1,
  // 2) here and (3, 5) in MaxVector.
  return {std::min(a.x, b.x), std::min(a.y, b.y)};
}
constexpr CVector2 MaxVector(const CVector2& a, const CVector2& b) {
  return {std::max(a.x, b.x), std::max(a.y, b.y)};
}
constexpr CVector3<float> MinVector(const CVector3<float>& a, const CVector3<float>& b) {
  // std::min and std::max keep their first argument when the comparison fails, so a NaN in a stays
  // and one in b is dropped.
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}
constexpr CVector3<float> MaxVector(const CVector3<float>& a, const CVector3<float>& b) {
  return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}

constexpr CVector3<float> DivideVector3(const CVector3<float>& a, const CVector3<float>& b) {
  // For a finite result b must have no 0 component: 1 / 0 gives infinity and 0 / 0 NaN.
  return {a.x / b.x, a.y / b.y, a.z / b.z};
}

// From a at t = 0 to b at t = 1.
constexpr CVector3<float> LerpVector3(const CVector3<float>& a, const CVector3<float>& b, float t) {
  // t is not clamped: from 2 to 6, t = 0.25 gives 3 and t = 1.5 goes on to 8.
  return a + (b - a) * t;
}
constexpr CColor LerpColor(const CColor& a, const CColor& b, float t) {
  // Alpha is blended like the colours and does not weight them.
  return {a.r + (b.r - a.r) * t, a.g + (b.g - a.g) * t, a.b + (b.b - a.b) * t, a.a + (b.a - a.a) * t};
}

// The build stops when a type gains a member, padding or a copy constructor of its own, so arrays
// of them stay packed floats that can be copied as bytes.
static_assert(sizeof(CVector2) == 8 && std::is_trivially_copyable_v<CVector2>);
static_assert(sizeof(CVector3<float>) == 12 && std::is_trivially_copyable_v<CVector3<float>>);
static_assert(sizeof(CVector4) == 16 && std::is_trivially_copyable_v<CVector4>);
static_assert(sizeof(CColor) == 16 && std::is_trivially_copyable_v<CColor>);

}  // namespace QV
