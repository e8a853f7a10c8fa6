#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

namespace Sylvrane {

inline constexpr float c_fHalfPi = 1.5707964f;
inline constexpr float c_fQuarterPi = 0.7853982f;
inline constexpr float c_fTwoPi = 6.2831855f;
inline constexpr float DEGREES_PER_RADIAN = 57.29578f;

// A square root that is up to 6 % off. Sizes and lengths of a tree depend on exactly these values, so it
// can't give way to a better one.
inline float FastSqrt(float f) {
  return std::bit_cast<float>((std::bit_cast<uint32_t>(f) >> 1) + 0x1FC00000u);
}

// 0 for what is no number.
inline float Clamp01(float f) {
  return f > 0.0f ? std::min(f, 1.0f) : 0.0f;
}

// Drops the fraction; ends at the limits of int32, and gives 0 for what is no number.
inline int32_t TruncateToInt(double f) {
  using Limits = std::numeric_limits<int32_t>;
  return std::isnan(f) ? 0 : static_cast<int32_t>(std::clamp<double>(f, Limits::min(), Limits::max()));
}

struct SylVec2 {
  float x = 0.0f, y = 0.0f;

  friend SylVec2 operator+(SylVec2 a, SylVec2 b) { return {a.x + b.x, a.y + b.y}; }
  friend SylVec2 operator-(SylVec2 a, SylVec2 b) { return {a.x - b.x, a.y - b.y}; }
  friend SylVec2 operator*(SylVec2 a, float f) { return {a.x * f, a.y * f}; }
  friend bool operator==(SylVec2, SylVec2) = default;
};

struct SylVec3 {
  float x = 0.0f, y = 0.0f, z = 0.0f;

  friend SylVec3 operator+(const SylVec3& a, const SylVec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend SylVec3 operator-(const SylVec3& a, const SylVec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend SylVec3 operator*(const SylVec3& a, float f) { return {a.x * f, a.y * f, a.z * f}; }
  friend bool operator==(const SylVec3&, const SylVec3&) = default;
};

inline float Dot(const SylVec3& a, const SylVec3& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}

inline SylVec3 Cross(const SylVec3& a, const SylVec3& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// A vector too short to have a direction is only divided by 0.01.
inline SylVec3 Normalize(const SylVec3& v) {
  const float fSquare = Dot(v, v);
  const float fLength = fSquare > 1.1920929e-05f ? std::sqrt(fSquare) : 0.01f;
  return {v.x / fLength, v.y / fLength, v.z / fLength};
}

// A 3x3 matrix as three rows: the orientation of a branch or a leaf. Points are row vectors, so that
// `turn * frame` turns a frame about its own axes and `frame * turn` about those of the tree.
struct SylFrame {
  std::array<SylVec3, 3> m_acRows{{{1.0f, 0.0f, 0.0f}, {0.0f, 1.0f, 0.0f}, {0.0f, 0.0f, 1.0f}}};

  friend SylVec3 operator*(const SylVec3& v, const SylFrame& m) {
    return m.m_acRows[0] * v.x + m.m_acRows[1] * v.y + m.m_acRows[2] * v.z;
  }
  friend SylFrame operator*(const SylFrame& a, const SylFrame& b) {
    return {{a.m_acRows[0] * b, a.m_acRows[1] * b, a.m_acRows[2] * b}};
  }

  // The turn about an axis of length 1.
  static SylFrame Rotation(const SylVec3& cAxis, float fDegrees) {
    const auto [x, y, z] = cAxis;
    const float c = std::cos(fDegrees / DEGREES_PER_RADIAN);
    const float s = std::sin(fDegrees / DEGREES_PER_RADIAN);
    const float t = 1.0f - c;
    return {{{{c + x * x * t, x * y * t + z * s, x * z * t - y * s},
              {x * y * t - z * s, c + y * y * t, y * z * t + x * s},
              {x * z * t + y * s, y * z * t - x * s, c + z * z * t}}}};
  }
};

// A 4x4 matrix row by row, with the translation in the fourth row.
struct SylMatrix {
  std::array<float, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

  friend SylVec3 operator*(const SylVec3& v, const SylMatrix& a) {
    const auto& m = a.m;
    return {v.x * m[0] + v.y * m[4] + v.z * m[8] + m[12], v.x * m[1] + v.y * m[5] + v.z * m[9] + m[13],
            v.x * m[2] + v.y * m[6] + v.z * m[10] + m[14]};
  }
};

// An axis-aligned box; a new one is empty and takes the place of the first point that it grows by.
struct SylRegion {
  SylVec3 m_cMin{FAR, FAR, FAR};
  SylVec3 m_cMax{-FAR, -FAR, -FAR};

  SylRegion Union(const SylRegion& r) const {
    return {{std::min(m_cMin.x, r.m_cMin.x), std::min(m_cMin.y, r.m_cMin.y), std::min(m_cMin.z, r.m_cMin.z)},
            {std::max(m_cMax.x, r.m_cMax.x), std::max(m_cMax.y, r.m_cMax.y), std::max(m_cMax.z, r.m_cMax.z)}};
  }
  SylRegion Grow(const SylVec3& cPoint) const { return Union({cPoint, cPoint}); }
  bool IsFinite() const {
    const auto Spans = [](float fMin, float fMax) { return -FAR <= fMin && fMin <= fMax && fMax <= FAR; };
    return Spans(m_cMin.x, m_cMax.x) && Spans(m_cMin.y, m_cMax.y) && Spans(m_cMin.z, m_cMax.z);
  }
  SylVec3 Center() const { return (m_cMin + m_cMax) * 0.5f; }
  friend bool operator==(const SylRegion&, const SylRegion&) = default;

 private:
  static constexpr float FAR = std::numeric_limits<float>::max();
};

// Red in the lowest byte, then green and blue, and an opaque top byte; components end at 0 and 1.
inline uint32_t PackColor(float fRed, float fGreen, float fBlue) {
  const auto Byte = [](float f) { return static_cast<uint32_t>(Clamp01(f) * 255.0f); };
  return 0xFF000000u | Byte(fBlue) << 16 | Byte(fGreen) << 8 | Byte(fRed);
}

inline constexpr SylVec3 AXIS_Y{0.0f, 1.0f, 0.0f};
inline constexpr SylVec3 AXIS_Z{0.0f, 0.0f, 1.0f};

}  // namespace Sylvrane
