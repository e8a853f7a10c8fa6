/*
 * Checks bounds built from points, merged and moved by a matrix. BoundAround makes both the inputs
 * and the expected results, so comparing two bounds relies on SetFromPoints, which the first test
 * checks by itself.
 */
#include "engine/core/math/bound.h"

#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

CBound BoundAround(std::initializer_list<Vector> points) {
  CBound bound;
  bound.SetFromPoints(points);
  return bound;
}

TEST(Bound, SetFromPoints) {
  const CBound bound = BoundAround({{2, 0, 1}, {0, 2, 0}, {1, 1, 2}});
  EXPECT_EQ(bound.Minimum, Vector::ZERO);
  EXPECT_EQ(bound.Maximum, (Vector{2, 2, 2}));
  EXPECT_EQ(bound.Centre, Vector::ONE);
  // The radius reaches the corners of the box, not just the farthest point, which is only the
  // square root of 2 away.
  EXPECT_FLOAT_EQ(bound.Radius, std::sqrt(3.0f));
  EXPECT_EQ(BoundAround({}), CBound());

  const CVector2 corners[] = {{6, 0}, {0, 8}};
  CBound2D flat;
  flat.SetFromPoints(corners);
  EXPECT_EQ(flat.Centre, (CVector2{3, 4}));
  EXPECT_EQ(flat.Radius, 5);
}

TEST(Bound, MergeLeavesEmptyBoundsOut) {
  const CBound box = BoundAround({{1, 1, 1}, {2, 2, 2}});
  const CBound point = BoundAround({{9, 9, 9}});
  CBound bound;
  bound.Merge(box);
  EXPECT_EQ(bound, box);
  bound.Merge(CBound());
  bound.Merge(point);
  // A bound around a single point has no extent and counts as empty.
  EXPECT_EQ(bound, box);
  // Flat along z only, so it still counts.
  bound.Merge(BoundAround({{0, 3, 1}, {1, 4, 1}}));
  EXPECT_EQ(bound, BoundAround({{0, 1, 1}, {2, 4, 2}}));
}

TEST(Bound, TransformedHoldsTheTurnedBox) {
  const CMatrix4 matrix =
      ComposeScaledMatrix(Matrix3FromAxisAngle(Vector::UNIT_Z, 0.7853982f), {10, 0, 0}, Vector::ONE);
  const CBound bound = BoundAround({{-1, -1, -1}, {1, 1, 1}}).Transformed(matrix);
  // An eighth of a turn brings the corners of the square onto the axes, at this distance from the
  // centre.
  const float diagonal = std::sqrt(2.0f);
  EXPECT_THAT(bound.Minimum, Near({10 - diagonal, -diagonal, -1}));
  EXPECT_THAT(bound.Maximum, Near({10 + diagonal, diagonal, 1}));
  EXPECT_EQ(CBound().Transformed(matrix).Centre, (Vector{10, 0, 0}));
}

}  // namespace
}  // namespace QV
