#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "engine/core/math/vector.h"

namespace QV {

struct RayHit {
  CVector3<float> Point;
  CVector3<float> Normal;  // of the triangle, of unit length
};

// Whether a corner stands strictly to the left of the edge from a to b, seen against the normal.
constexpr bool IsLeftOfEdge(const CVector3<float>& a, const CVector3<float>& b, const CVector3<float>& corner,
                            const CVector3<float>& normal) {
  return (b - a).Cross(corner - a).Dot(normal) > 0;
}

// Where a ray meets a triangle; its edges and corners belong to it only on request. The front face is the one
// whose corners run counter-clockwise, and a ray that comes from behind counts only with both sides.
[[nodiscard]] std::optional<RayHit> IntersectRayTriangle(const CVector3<float>& p0, const CVector3<float>& p1,
                                                         const CVector3<float>& p2,
                                                         const CVector3<float>& origin,
                                                         const CVector3<float>& direction, bool bothSides,
                                                         bool withEdges = false);

struct TriangleHit : RayHit {
  uint32_t Index;  // of the triangle
  float Distance;
};

// The nearest hit among triangles, given as three vertex indices each; the first one where two are equally
// near.
[[nodiscard]] std::optional<TriangleHit> PickNearestTriangle(const CVector3<float>& origin,
                                                             const CVector3<float>& direction, bool bothSides,
                                                             std::span<const int32_t> triangles,
                                                             std::span<const CVector3<float>> vertices);

}  // namespace QV
