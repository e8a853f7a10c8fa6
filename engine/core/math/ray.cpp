/*
 * Finds where a ray meets a triangle, and which triangle of an index list it meets first.
 * PickNearestTriangle calls IntersectRayTriangle on one index triple after another and keeps the
 * hit with the smallest squared distance.
 */
#include "engine/core/math/ray.h"

#include <limits>

namespace QV {

std::optional<RayHit> IntersectRayTriangle(const CVector3<float>& p0, const CVector3<float>& p1,
                                           const CVector3<float>& p2, const CVector3<float>& origin,
                                           const CVector3<float>& direction, bool bothSides, bool withEdges) {
  CVector3<float> normal = (p1 - p0).Cross(p2 - p0);
  normal.Normalize();
  const float approach = normal.Dot(direction);
  if (!bothSides && approach >= 0) return std::nullopt;

  // Counted in lengths of direction, which need not be 1: from (0, 0, 5) along (0, 0, -2) to the
  // plane z = 0, t is -5 / -2 = 2.5.
  const float t = (normal.Dot(p0) - normal.Dot(origin)) / approach;
  if (t < 0) return std::nullopt;
  const CVector3<float> hit = origin + direction * t;  // not a number when the ray runs along the plane
  const auto within = [&](const CVector3<float>& a, const CVector3<float>& b) {
    return withEdges ? (b - a).Cross(hit - a).Dot(normal) >= 0 : IsLeftOfEdge(a, b, hit, normal);
  };
  // Comparisons with NaN are false, so the 0 / 0 of a triangle without area ends here as a miss
  // when both sides count.
  if (!within(p0, p1) || !within(p1, p2) || !within(p2, p0)) return std::nullopt;
  return RayHit{hit, normal};
}

std::optional<TriangleHit> PickNearestTriangle(const CVector3<float>& origin,
                                               const CVector3<float>& direction, bool bothSides,
                                               std::span<const int32_t> triangles,
                                               std::span<const CVector3<float>> vertices) {
  std::optional<TriangleHit> nearest;
  float nearestSquare = std::numeric_limits<float>::max();
  const auto inRange = [&](int32_t index) {
    return index >= 0 && static_cast<size_t>(index) < vertices.size();
  };
  // Leftover indices that make no full triple are ignored.
  for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const int32_t a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
    if (!inRange(a) || !inRange(b) || !inRange(c)) continue;
    const auto hit =
        IntersectRayTriangle(vertices[a], vertices[b], vertices[c], origin, direction, bothSides);
    if (!hit) continue;
    const CVector3<float> way = hit->Point - origin;
    const float square = way.Dot(way);
    // Written as a negation so that a NaN distance is skipped as well.
    if (!(square < nearestSquare)) continue;
    nearestSquare = square;
    nearest = TriangleHit{*hit, static_cast<uint32_t>(i / 3), std::sqrt(square)};
  }
  return nearest;
}

}  // namespace QV
