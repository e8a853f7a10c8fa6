/*
 * Shoots rays at one triangle in the plane z = 0, then at a list of triangles given by indices.
 * The single test runs its cases both with and without hits from behind. The list test checks
 * which triangle wins and what becomes of indices that don't fit.
 */
#include "engine/core/math/ray.h"

#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

TEST(Ray, IntersectTriangle) {
  const Vector down{0, 0, -1}, up{0, 0, 1};
  struct {
    const char* name;
    Vector origin, direction;
    bool hitsFront, hitsBothSides;
  } const cases[] = {
      {"from the front", {0.2f, 0.2f, 1}, down, true, true},
      {"from behind", {0.2f, 0.2f, -1}, up, false, true},
      {"starting on the triangle", {0.2f, 0.2f, 0}, down, true, true},
      {"pointing away", {0.2f, 0.2f, 1}, up, false, false},
      {"beside it", {0.8f, 0.8f, 1}, down, false, false},
      {"through an edge", {0.5f, 0, 1}, down, false, false},
      {"through a corner", {0, 0, 1}, down, false, false},
      {"along its plane", {-1, 0.2f, 0}, {1, 0, 0}, false, false},
      {"beside its plane", {-1, 0.2f, 1}, {1, 0.5f, 0}, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    for (const bool bothSides : {false, true}) {
      const auto hit =
          IntersectRayTriangle({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, c.origin, c.direction, bothSides);
      ASSERT_EQ(hit.has_value(), bothSides ? c.hitsBothSides : c.hitsFront);
      if (!hit) continue;
      EXPECT_THAT(hit->Point, Near({0.2f, 0.2f, 0}));
      // The normal comes from the order of the vertices and stays +Z even for a hit from behind.
      EXPECT_EQ(hit->Normal, Vector::UNIT_Z);
    }
  }
}

TEST(Ray, PickNearestTriangle) {
  // Four copies of a triangle, at heights 0, 1, 1 and 5.
  std::vector<Vector> vertices;
  for (const float z : {0.0f, 1.0f, 1.0f, 5.0f})
    vertices.insert(vertices.end(), {{0, 0, z}, {1, 0, z}, {0, 1, z}});
  // The second triple uses 12, one past the last vertex, and the third uses -1. They are skipped
  // but keep their place in the count, so the triangle {3, 4, 5} has index 3.
  const int32_t triangles[] = {0, 1, 2, 3, 4, 12, -1, 4, 5, 3, 4, 5, 6, 7, 8, 9, 10, 11};

  const auto hit = PickNearestTriangle({0.2f, 0.2f, 3}, {0, 0, -1}, false, triangles, vertices);
  ASSERT_TRUE(hit);
  EXPECT_EQ(hit->Index, 3u) << "triangles with indices outside of the vertices are left out";
  // From height 3 the triangle at 5 is behind the ray and the one at 0 is farther off. Indices 3
  // and 4 tie at height 1, and the earlier one wins.
  EXPECT_EQ(hit->Distance, 2);
  EXPECT_THAT(hit->Point, Near({0.2f, 0.2f, 1}));

  EXPECT_FALSE(PickNearestTriangle({5, 5, 3}, {0, 0, -1}, true, triangles, vertices));
  EXPECT_FALSE(PickNearestTriangle({0.2f, 0.2f, 3}, {0, 0, -1}, true, {}, vertices));
}

}  // namespace
}  // namespace QV
