#pragma once

#include <array>

#include "engine/core/math/matrix.h"
#include "engine/core/revision.h"

namespace QV {

// A rotation, when of unit length. A new quaternion turns nothing.
struct CQuaternion {
  float x = 0, y = 0, z = 0, w = 1;

  static const CQuaternion IDENTITY, ZERO;

  // Turns about the axis, of any length, by an angle in radians.
  [[nodiscard]] static CQuaternion MakeRotationAxis(const CVector3<float>& axis, float angle);
  void SetRotationAxis(const CVector3<float>& axis, float angle) { *this = MakeRotationAxis(axis, angle); }

  void SetFromMatrix3(const CMatrix3& rotation);
  [[nodiscard]] CMatrix3 ToMatrix3() const;

  // The older revision multiplies in the other order: what both share calls MultiplyQuaternion.
  CQuaternion& operator*=(const CQuaternion& q);

  friend bool operator==(const CQuaternion& a, const CQuaternion& b) {
    return PlatformMath::AllEqual(std::bit_cast<PlatformMath::Float4>(a),
                                  std::bit_cast<PlatformMath::Float4>(b));
  }
};

inline constexpr CQuaternion CQuaternion::IDENTITY{0, 0, 0, 1};
inline constexpr CQuaternion CQuaternion::ZERO{0, 0, 0, 0};

static_assert(sizeof(CQuaternion) == 16 && std::is_trivially_copyable_v<CQuaternion>);

inline CMatrix3 CQuaternion::ToMatrix3() const {
  const double dx = x, dy = y, dz = z, dw = w;
  const auto element = [](double value) { return static_cast<float>(value); };
  return {{element(1 - 2 * dy * dy - 2 * dz * dz), element(2 * dx * dy + 2 * dw * dz),
           element(2 * dx * dz - 2 * dw * dy),  //
           element(2 * dx * dy - 2 * dw * dz), element(1 - 2 * dx * dx - 2 * dz * dz),
           element(2 * dy * dz + 2 * dw * dx),  //
           element(2 * dx * dz + 2 * dw * dy), element(2 * dy * dz - 2 * dw * dx),
           element(1 - 2 * dx * dx - 2 * dy * dy)}};
}

// Turns by b, then by a.
[[nodiscard]] inline CQuaternion MultiplyQuaternion(const CQuaternion& a, const CQuaternion& b) {
  const double x1 = a.x, y1 = a.y, z1 = a.z, w1 = a.w;
  const double x2 = b.x, y2 = b.y, z2 = b.z, w2 = b.w;
  return {static_cast<float>(w1 * x2 + x1 * w2 + y1 * z2 - z1 * y2),
          static_cast<float>(w1 * y2 + y1 * w2 + z1 * x2 - x1 * z2),
          static_cast<float>(w1 * z2 + z1 * w2 + x1 * y2 - y1 * x2),
          static_cast<float>(w1 * w2 - x1 * x2 - y1 * y2 - z1 * z2)};
}

inline CQuaternion& CQuaternion::operator*=(const CQuaternion& q) {
  return *this = OLDER_REVISION ? MultiplyQuaternion(q, *this) : MultiplyQuaternion(*this, q);
}

[[nodiscard]] constexpr CQuaternion ConjugateQuaternion(const CQuaternion& q) {
  return {-q.x, -q.y, -q.z, q.w};
}

[[nodiscard]] CQuaternion QuaternionFromMatrix3(const CMatrix3& rotation);

inline void CQuaternion::SetFromMatrix3(const CMatrix3& rotation) {
  *this = QuaternionFromMatrix3(rotation);
}

// From a at t = 0 to b at t = 1, the shorter way round.
[[nodiscard]] inline CQuaternion QuaternionSlerp(const CQuaternion& a, const CQuaternion& b, float t) {
  if (a == b) return a;
  const auto [x, y, z, w] = PlatformMath::Slerp({a.x, a.y, a.z, a.w}, {b.x, b.y, b.z, b.w}, t);
  return {x, y, z, w};
}

// The rotation from one unit direction to another. The fallback is the axis where the two leave it open,
// being parallel or opposite.
[[nodiscard]] CQuaternion QuaternionFromVectors(const CVector3<float>& from, const CVector3<float>& to,
                                                const CVector3<float>& fallbackAxis);

// The rotation that tilts the Z axis to a direction.
[[nodiscard]] CQuaternion RotationFromAxisZ(CVector3<float> direction);

// Which way a path's follower faces: the rotations for the X, Y, Z, -X, -Y and -Z axis.
inline constexpr std::array<CQuaternion, 6> PATH_AXIS_ROTATIONS{{{0, 0, 0, 1},
                                                                 {0, 0, -0.7071067f, 0.70710677f},
                                                                 {0.7071067f, 0, 0.70710677f, 0},
                                                                 {0, 0, 1, 0},
                                                                 {0, 0, 0.7071067f, 0.70710677f},
                                                                 {0, -0.7071067f, 0, 0.70710677f}}};

// An entry of that table; an index outside of it, which a file can hold, turns nothing.
[[nodiscard]] constexpr const CQuaternion& PathAxisRotation(size_t index) {
  return index < PATH_AXIS_ROTATIONS.size() ? PATH_AXIS_ROTATIONS[index] : CQuaternion::IDENTITY;
}

// The heading of a direction in the XY plane, then the extra rotation if it is used, then the axis' own.
[[nodiscard]] CQuaternion FlatDirectionToRotation(const CVector3<float>& direction, const CQuaternion& extra,
                                                  int axisIndex, bool useExtra);

}  // namespace QV
