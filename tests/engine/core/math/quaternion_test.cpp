/*
 * Checks rotations held as quaternions against the matrices they stand for, with fixed cases and
 * with random ones drawn from the fixture. Vectors are rows and multiply from the left, so the
 * first row of a matrix is where X goes. Results that may carry either sign or some rounding are
 * compared as matrices, while special cases with a known answer are compared exactly. The last
 * test covers the arc cosine at and beyond the ends of its range.
 */
#include "engine/core/math/quaternion.h"

#include "engine/core/math/angle.h"
#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using Vector = CVector3<float>;
using Quaternion = RandomMath;

// Compares what they do: q and -q are the same rotation.
auto SameRotation(const CQuaternion& q) {
  // Matrix entries are built from products of two components, so the signs cancel when all four
  // are flipped.
  return testing::ResultOf([](const CQuaternion& p) { return p.ToMatrix3(); }, NearMatrix(q.ToMatrix3()));
}

TEST_F(Quaternion, QuarterTurnAboutZTakesXToY) {
  const CMatrix3 quarter{{0, 1, 0, -1, 0, 0, 0, 0, 1}};
  // The axis has length 5: MakeRotationAxis has to normalise it, while Matrix3FromAxisAngle gets a
  // unit axis.
  EXPECT_THAT(CQuaternion::MakeRotationAxis({0, 0, 5}, HALF_PI).ToMatrix3(), NearMatrix(quarter));
  EXPECT_THAT(Matrix3FromAxisAngle(Vector::UNIT_Z, HALF_PI), NearMatrix(quarter));
}

TEST_F(Quaternion, AgreesWithMatrices) {
  for (int i = 0; i < 200; ++i) {
    Vector axis = AnyVector();
    const float angle =
        i % 4 ? AnyNumber(-7, 7) : PI;  // half turns take the other branches back to a quaternion
    const CQuaternion q = CQuaternion::MakeRotationAxis(axis, angle);
    axis.Normalize();
    EXPECT_THAT(q.ToMatrix3(), NearMatrix(Matrix3FromAxisAngle(axis, angle)));
    // The way back may end at -q, hence the comparison by rotation.
    EXPECT_THAT(QuaternionFromMatrix3(q.ToMatrix3()), SameRotation(q));
  }
}

TEST_F(Quaternion, ProductAppliesTheRightFactorFirst) {
  const CQuaternion a = AnyRotation(), b = AnyRotation();
  // With row vectors the matrix of the factor applied first stands on the left, so a times b
  // matches B times A.
  EXPECT_THAT(MultiplyQuaternion(a, b).ToMatrix3(),
              NearMatrix(MultiplyMatrix3(b.ToMatrix3(), a.ToMatrix3())));
  EXPECT_THAT(MultiplyQuaternion(a, ConjugateQuaternion(a)), SameRotation(CQuaternion::IDENTITY));
}

TEST_F(Quaternion, SlerpTurnsEvenlyTheShorterWay) {
  const Vector axis{1, 2, 3};
  const auto turn = [&](float angle) { return CQuaternion::MakeRotationAxis(axis, angle); };
  // From 0 to TWO_PI - 1 the shorter way is one radian backwards, so halfway is -0.5. The pairs 1
  // to 1.001 and 1 to 1 have almost no angle or none between them, where dividing by its sine
  // would fail.
  struct {
    float from, to, t, angle;
  } const cases[] = {{0.5f, 2.5f, 0, 0.5f},        {0.5f, 2.5f, 1, 2.5f},      {0.5f, 2.5f, 0.25f, 1},
                     {0, TWO_PI - 1, 0.5f, -0.5f}, {1, 1.001f, 0.5f, 1.0005f}, {1, 1, 0.3f, 1},
                     {0.5f, 1.7f, 0.25f, 0.8f}};
  for (const auto& [from, to, t, angle] : cases) {
    const CQuaternion q = QuaternionSlerp(turn(from), turn(to), t);
    EXPECT_THAT(q, SameRotation(turn(angle))) << from << " to " << to << " at " << t;
  }
}

TEST_F(Quaternion, FromVectorsTakesOneToTheOther) {
  for (int i = 0; i < 100; ++i) {
    Vector from = AnyVector(), to = AnyVector();
    from.Normalize();
    to.Normalize();
    const CQuaternion q = QuaternionFromVectors(from, to, Vector::UNIT_Z);
    EXPECT_THAT(MultiplyVector3Matrix3(from, q.ToMatrix3()), Near(to, 1e-4f));
  }
}

TEST_F(Quaternion, FallbackAxisDecidesBetweenParallelDirections) {
  const CQuaternion halfZ = CQuaternion::MakeRotationAxis(Vector::UNIT_Z, PI);
  const CQuaternion halfX = CQuaternion::MakeRotationAxis(Vector::UNIT_X, PI);
  EXPECT_EQ(QuaternionFromVectors(Vector::UNIT_X, Vector::UNIT_X, Vector::UNIT_Z), CQuaternion::IDENTITY);
  // The dot product here is 1.000001, outside the domain of an arc cosine, and must still count as
  // parallel.
  EXPECT_EQ(QuaternionFromVectors(Vector::UNIT_X, Vector{1.000001f, 0, 0}, Vector::UNIT_Z),
            CQuaternion::IDENTITY);
  // Between opposite directions any perpendicular axis would do, so the one passed in settles it.
  EXPECT_EQ(QuaternionFromVectors(Vector::UNIT_X, -Vector::UNIT_X, Vector::UNIT_Z), halfZ);

  EXPECT_EQ(RotationFromAxisZ({0, 0, 5}), CQuaternion::IDENTITY);
  EXPECT_EQ(RotationFromAxisZ({0, 0, -1}), halfX);
  const CQuaternion nearZ = RotationFromAxisZ({0, SinF(0.005f), CosF(0.005f)});
  // Tilting Z towards Y turns about -X, which would make x negative.
  EXPECT_GT(nearZ.x, 0) << "below 0.01 radians the axis is X, not the one that would tilt Z to Y";
  EXPECT_THAT(MultiplyVector3Matrix3(Vector::UNIT_Z, RotationFromAxisZ({0, 3, 4}).ToMatrix3()),
              Near({0, 0.6f, 0.8f}));
}

TEST_F(Quaternion, FlatDirectionIgnoresHeight) {
  const CQuaternion extra = AnyRotation();
  for (int index = 0; index < 6; ++index) {
    // Without its height {1, 0, 7} is plain X, so the table entry is left alone; extra joins in
    // when the flag is set.
    EXPECT_EQ(FlatDirectionToRotation({1, 0, 7}, extra, index, false), PATH_AXIS_ROTATIONS[index]);
    EXPECT_THAT(FlatDirectionToRotation({1, 0, 7}, extra, index, true),
                SameRotation(MultiplyQuaternion(extra, PATH_AXIS_ROTATIONS[index])));
  }
  const CQuaternion north = FlatDirectionToRotation({0, 2, -3}, extra, 0, false);
  EXPECT_THAT(MultiplyVector3Matrix3(Vector::UNIT_X, north.ToMatrix3()), Near(Vector::UNIT_Y));
}

TEST_F(Quaternion, DegenerateInputStaysARotation) {
  // A vertical direction leaves nothing once flattened, and the indices 6 and -1 lie outside the
  // six entries.
  EXPECT_EQ(FlatDirectionToRotation({0, 0, 1}, {}, 0, false), CQuaternion::IDENTITY);
  EXPECT_EQ(FlatDirectionToRotation({1, 0, 0}, {}, 6, false), CQuaternion::IDENTITY);
  EXPECT_EQ(FlatDirectionToRotation({1, 0, 0}, {}, -1, false), CQuaternion::IDENTITY);
}

TEST(Angle, SafeAcos) {
  EXPECT_EQ(SafeAcos(-1), PI);
  EXPECT_EQ(SafeAcos(-1.1f), PI);
  // NaN ends at PI, like values below -1, and doesn't spread to the caller.
  EXPECT_EQ(SafeAcos(NAN), PI);
  EXPECT_EQ(SafeAcos(1.1f), 0);
  EXPECT_EQ(SafeAcos(0), HALF_PI);
}

}  // namespace
}  // namespace QV
