/*
 * Takes matrices apart into sign, scale, stretch axes, rotation and translation, and puts them
 * together again. The split isn't unique: equal scale factors leave their axes free, and a mirror
 * can be moved between sign and rotation. The tests therefore fix which of the possible answers is
 * chosen, check that recomposing gives the matrix back, and check that blending doesn't depend on
 * how the parts were obtained.
 */
#include "engine/core/math/rts.h"

#include "engine/core/math/affine_decomposition.h"
#include "engine/core/math/angle.h"
#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using Rts = RandomMath;

TEST_F(Rts, SimpleMatricesComeApartAsTheyWereMade) {
  EXPECT_EQ(MatrixToRts(CMatrix4::IDENTITY), CRts::IDENTITY);

  const CRts doubled{1, {2, 2, 2}, {}, CQuaternion::MakeRotationAxis({1, 2, 3}, 1), {4, 5, 6}};
  const CRts rts = MatrixToRts(RtsToMatrix(doubled));
  EXPECT_EQ(rts.Sign, 1);
  EXPECT_THAT(rts.Scale, Near(doubled.Scale));
  EXPECT_THAT(rts.Rotate.ToMatrix3(), NearMatrix(doubled.Rotate.ToMatrix3()));
  EXPECT_EQ(rts.Translate, doubled.Translate);

  const CRts mirror = MatrixToRts(ComposeScaledMatrix(CMatrix3::IDENTITY, {}, {-1, 1, 1}));
  // The sign negates all three axes, so a mirror in X alone needs a half turn about X as well: -1
  // times (1, -1, -1) is (-1, 1, 1).
  EXPECT_EQ(mirror.Sign, -1);
  EXPECT_EQ(mirror.Scale, (CVector3<float>{1, 1, 1}));
  EXPECT_THAT(mirror.Rotate.ToMatrix3(), NearMatrix(CMatrix3{{1, 0, 0, 0, -1, 0, 0, 0, -1}}));
}

TEST_F(Rts, StretchAxesStayNearTheIdentity) {
  // Sorting the factors, or swapping axes, would recompose just as well but would turn the stretch
  // axes away from the identity.
  for (const CVector3<float>& scale :
       {CVector3<float>{1, 2, 3}, {3, 1, 2}, {2, 2, 1}, {2, 1, 2}, {1, 2, 2}}) {
    const CRts rts = MatrixToRts(ComposeScaledMatrix(CMatrix3::IDENTITY, {}, scale));
    EXPECT_THAT(rts.Scale, Near(scale));
    EXPECT_THAT(rts.Stretch.ToMatrix3(), NearMatrix(CMatrix3::IDENTITY));
  }
}

TEST_F(Rts, RecomposingGivesBackAnyMatrix) {
  for (int i = 0; i < 2000; ++i) {
    CMatrix4 matrix;
    if (i % 2) {  // small whole numbers: many are singular, some of rank 1
      // Values up to 1.4 in size round to -1, 0 or 1.
      for (int k = 0; k < 9; ++k) matrix(k / 3, k % 3) = std::round(AnyNumber(-1.4f, 1.4f));
    } else {
      const CVector3<float> scale = AnyVector(0.1f, 3);
      // i is even here, so x and z are equal when i is a multiple of four and independent
      // otherwise.
      const float third = i % 4 ? scale.z : scale.x;  // two equal factors
      matrix = RtsToMatrix(
          {i % 3 ? 1.0f : -1.0f, {scale.x, scale.y, third}, AnyRotation(), AnyRotation(), AnyVector()});
    }
    const CRts rts = MatrixToRts(matrix);
    ASSERT_THAT(RtsToMatrix(rts), NearMatrix(matrix));
    // The stretch must be a true rotation even where a singular matrix leaves some of its axes
    // undetermined.
    const CMatrix3 axes = rts.Stretch.ToMatrix3();
    ASSERT_THAT(MultiplyMatrix3(axes, TransposeMatrix3(axes)), NearMatrix(CMatrix3::IDENTITY));
  }
  EXPECT_EQ(MatrixToRts(CMatrix4::ZERO).Scale, CVector3<float>::ZERO);
}

TEST_F(Rts, EqualFactorsLeaveTheirPlaneFree) {
  // Factors that are equal to the last bit, which rounding rarely leaves to a matrix.
  const CVector3<float> pairs[] = {{2, 2, 1}, {2, 1, 2}, {1, 2, 2}, {2, 2, 2}};
  for (int i = 0; i < 200; ++i) {
    const CRts before{1, pairs[i % 4], AnyRotation(), {}, {}};
    CRts after = before;
    // The correction may turn the axes inside the space of equal factors, which leaves the stretch
    // matrix as it was.
    after.Stretch *= ClosestStretchRotation(after.Stretch, after.Scale);
    EXPECT_THAT(RtsStretchMatrix(after), NearMatrix(RtsStretchMatrix(before)));
    // A larger |w| means a smaller angle, so the corrected axes are no farther from the identity
    // than before.
    EXPECT_GE(std::abs(after.Stretch.w), std::abs(before.Stretch.w) - 1e-5f);
  }
}

// Rounding gave axes at random to factors that are equal, and they were blended.
TEST_F(Rts, TransformsBlendAsBeforeWhenTheyWereTakenApart) {
  const CVector3<float> flat[] = {{1.2f, 1.2f, 0.5f}, {1.2f, 0.5f, 1.2f}, {0.5f, 1.2f, 1.2f}, {3, 2, 1}};
  const auto takeApart = [](const CRts& rts) { return MatrixToRts(RtsToMatrix(rts)); };
  for (const float size : {1e-3f, 1.0f, 10.0f, 1e6f}) {
    for (int i = 0; i < 400; ++i) {
      // Eight steps pair each of the four shapes with both signs.
      const float sign = i % 8 < 4 ? 1.0f : -1.0f;
      const CRts a{sign, {size, size, size}, {}, AnyRotation(), {}};
      const CRts b{sign, flat[i % 4] * size, {}, AnyRotation(), {}};
      const CMatrix4 blend = RtsToMatrix(InterpolateRts(takeApart(a), takeApart(b), 0.5f));
      // The tolerance grows with the size, because float errors are relative: at 1e6 it is 10.
      ASSERT_THAT(blend, NearMatrix(RtsToMatrix(InterpolateRts(a, b, 0.5f)), 1e-5f * size)) << size;
    }
  }
}

TEST_F(Rts, InterpolateShrinksThroughZeroToMirror) {
  const CRts a{1, {2, 2, 2}, {}, {}, {0, 0, 0}};
  const CRts b{-1, {4, 4, 4}, {}, CQuaternion::MakeRotationAxis({0, 0, 1}, HALF_PI), {8, 0, 0}};
  // The magnitude is blended and then multiplied by |1 - 2t|, the blend of the signs. At t = 0.25
  // that is 2.5 * 0.5 = 1.25, and at 0.75 it is 3.5 * 0.5 = 1.75. At the middle the scale is 0 and
  // the sign still positive.
  struct {
    float t, sign, scale;
  } const cases[] = {{0, 1, 2}, {0.25f, 1, 1.25f}, {0.5f, 1, 0}, {0.75f, -1, 1.75f}, {1, -1, 4}};
  for (const auto& [t, sign, scale] : cases) {
    const CRts blend = InterpolateRts(a, b, t);
    EXPECT_EQ(blend.Sign, sign) << t;
    EXPECT_THAT(blend.Scale, Near({scale, scale, scale})) << t;
    EXPECT_THAT(blend.Translate, Near({8 * t, 0, 0})) << t;
    EXPECT_THAT(blend.Rotate.ToMatrix3(), NearMatrix(Matrix3FromAxisAngle({0, 0, 1}, HALF_PI * t))) << t;
  }
}

}  // namespace
}  // namespace QV
