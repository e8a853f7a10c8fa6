#pragma once

#include "engine/core/math/quaternion.h"

namespace QV {

// A transform in parts that can be keyed and blended: scale along stretched axes, mirror, rotate, translate.
// A new one changes nothing.
struct CRts {
  float Sign = 1;  // -1 mirrors
  CVector3<float> Scale{1, 1, 1};
  CQuaternion Stretch;  // the axes along which Scale acts
  CQuaternion Rotate;
  CVector3<float> Translate;

  static const CRts IDENTITY, MIRROR;

  friend bool operator==(const CRts&, const CRts&) = default;
};

inline constexpr CRts CRts::IDENTITY{};
inline constexpr CRts CRts::MIRROR{-1, {1, 1, 1}, {}, {}, {}};

static_assert(sizeof(CRts) == 60 && std::is_trivially_copyable_v<CRts>);

// The scale and mirror part alone.
[[nodiscard]] CMatrix3 RtsStretchMatrix(const CRts& rts);

[[nodiscard]] CMatrix4 RtsToMatrix(const CRts& rts);
[[nodiscard]] CRts MatrixToRts(const CMatrix4& matrix);

// From a at t = 0 to b at t = 1. Between opposite signs the scale shrinks to zero and grows again mirrored.
[[nodiscard]] CRts InterpolateRts(const CRts& a, const CRts& b, float t);

}  // namespace QV
