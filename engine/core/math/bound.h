#pragma once

#include <array>
#include <span>

#include "engine/core/math/matrix.h"

namespace QV {

// The box around some points and the sphere around that box. Radius 0 means empty.
template <typename Vector>
struct BoundOf {
  float Radius = 0;
  Vector Centre;
  Vector Minimum;
  Vector Maximum;

  bool IsEmpty() const { return Radius == 0; }
  void SetEmpty() { *this = {}; }

  void SetFromMinMax(const Vector& minimum, const Vector& maximum) {
    Minimum = minimum;
    Maximum = maximum;
    Centre = (minimum + maximum) * 0.5f;
    Radius = (minimum - Centre).Length();
  }

  void SetFromPoints(std::span<const Vector> points) {
    if (points.empty()) return SetEmpty();
    Vector minimum = points[0], maximum = points[0];
    for (const Vector& point : points) {
      minimum = MinVector(minimum, point);
      maximum = MaxVector(maximum, point);
    }
    SetFromMinMax(minimum, maximum);
  }

  // Grows to hold the other bound too.
  void Merge(const BoundOf& other) {
    if (other.IsEmpty()) return;
    if (IsEmpty()) *this = other;
    else SetFromMinMax(MinVector(Minimum, other.Minimum), MaxVector(Maximum, other.Maximum));
  }

  friend constexpr bool operator==(const BoundOf&, const BoundOf&) = default;
};

struct CBound2D : BoundOf<CVector2> {};

struct CBound : BoundOf<CVector3<float>> {
  // The bound of this box's corners after the transform.
  [[nodiscard]] CBound Transformed(const CMatrix4& matrix) const;
};

static_assert(sizeof(CBound2D) == 28 && std::is_trivially_copyable_v<CBound2D>);
static_assert(sizeof(CBound) == 40 && std::is_trivially_copyable_v<CBound>);

// Around the lower face from the minimum, then around the upper face.
[[nodiscard]] constexpr std::array<CVector3<float>, 8> MakeBoxCorners(const CVector3<float>& min,
                                                                      const CVector3<float>& max) {
  return {{{min.x, min.y, min.z},
           {max.x, min.y, min.z},
           {max.x, max.y, min.z},
           {min.x, max.y, min.z},
           {min.x, min.y, max.z},
           {max.x, min.y, max.z},
           {max.x, max.y, max.z},
           {min.x, max.y, max.z}}};
}

}  // namespace QV
