/*
 * Checks products, point transforms, inverses and decomposition of matrices. Points are row
 * vectors, so the left factor of a product acts first. Worked cases fix the conventions, and
 * random ones from RandomMath check that inverting and decomposing undo what was done.
 */
#include "engine/core/math/matrix.h"

#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using Matrix = RandomMath;

TEST_F(Matrix, ProductAppliesTheLeftFactorFirst) {
  const CMatrix4 scale = ComposeScaledMatrix(CMatrix3::IDENTITY, {}, {2, 3, 4});
  const CMatrix4 move = ComposeScaledMatrix(CMatrix3::IDENTITY, {10, 20, 30}, {1, 1, 1});
  EXPECT_EQ(Vec3TransformCoord({1, 1, 1}, MatrixMultiply(scale, move)), (CVector3<float>{12, 23, 34}));
  // Moved first, the point is (11, 21, 31), and the scale then also multiplies the offset.
  EXPECT_EQ(Vec3TransformCoord({1, 1, 1}, MatrixMultiply(move, scale)), (CVector3<float>{22, 63, 124}));

  const CMatrix3 quarterZ{{0, 1, 0, -1, 0, 0, 0, 0, 1}}, quarterX{{1, 0, 0, 0, 0, 1, 0, -1, 0}};
  const auto turned = MultiplyVector3Matrix3({1, 0, 0}, MultiplyMatrix3(quarterZ, quarterX));
  // The first turn takes x to y, the second y to z. In the other order the result would be y.
  EXPECT_EQ(turned, CVector3<float>::UNIT_Z);
}

TEST_F(Matrix, PointIsDividedByItsFourthComponent) {
  CMatrix4 perspective;
  // The fourth component becomes z, here 2, so the point is halved.
  perspective(2, 3) = 1;
  perspective(3, 3) = 0;
  EXPECT_EQ(Vec3TransformCoord({2, 4, 2}, perspective), (CVector3<float>{1, 2, 1}));
}

TEST_F(Matrix, InverseUndoesAnyMatrix) {
  for (int i = 0; i < 200; ++i) {
    CMatrix4 matrix;
    for (float& element : matrix.m) element = AnyNumber();
    float determinant = 0;
    const CMatrix4 inverse = MatrixInverse(matrix, &determinant);
    // Close to singular, rounding errors grow beyond the tolerance of the comparison.
    if (std::abs(determinant) < 0.01f) continue;
    EXPECT_THAT(MatrixMultiply(matrix, inverse), NearMatrix(CMatrix4::IDENTITY, 1e-4f));
  }
  float determinant = 0;
  (void)MatrixInverse(ComposeScaledMatrix(CMatrix3::IDENTITY, {1, 2, 3}, {2, 3, -4}), &determinant);
  // The product of the scales, 2 * 3 * -4. The translation has no part in it.
  EXPECT_EQ(determinant, -24);
}

TEST_F(Matrix, SingularMatrixHasNoInverse) {
  // Starts at 1 so that the 0 below must have been written by the call.
  float determinant = 1;
  const CMatrix4 flat = ComposeScaledMatrix(CMatrix3::IDENTITY, {1, 2, 3}, {1, 0, 1});
  EXPECT_EQ(MatrixInverse(flat, &determinant), CMatrix4::IDENTITY);
  EXPECT_EQ(determinant, 0);

  // A determinant below the tolerance gives zero here, where the larger matrix gives the identity.
  EXPECT_EQ(InverseMatrix3({{1, 0, 0, 0, 1, 0, 0, 0, 5e-6f}}), CMatrix3::ZERO);
  const CMatrix3 small{{1, 2, 0, 0, 1, 0, 3, 0, 1e-5f}};  // at the tolerance it inverts
  EXPECT_THAT(MultiplyMatrix3(small, InverseMatrix3(small)), NearMatrix(CMatrix3::IDENTITY));
}

TEST_F(Matrix, DecomposeToRotationUndoesCompose) {
  for (int i = 0; i < 100; ++i) {
    const CMatrix3 rotation = AnyRotation().ToMatrix3();
    // The three scales share one sign, as only then can they be found again: see the mirror below.
    const CVector3<float> translation = AnyVector(-9, 9), scale = AnyVector(0.1f, 5) * (i % 2 ? 1.0f : -1.0f);
    const auto parts = DecomposeMatrixToRotation(ComposeScaledMatrix(rotation, translation, scale));
    EXPECT_THAT(parts.Rotation, NearMatrix(rotation));
    EXPECT_EQ(parts.Translation, translation);
    EXPECT_THAT(parts.Scale, Near(scale));
  }
}

TEST_F(Matrix, DecomposeToRotationOfMirrorAndOfNothing) {
  const auto mirror =
      DecomposeMatrixToRotation(ComposeScaledMatrix(CMatrix3::IDENTITY, {5, 6, 7}, {-1, 1, 1}));
  EXPECT_EQ(mirror.Translation, (CVector3<float>{5, 6, 7}));
  // A mirror along one axis comes back as a mirror along all three and a half turn about x, which
  // together make the same matrix.
  EXPECT_EQ(mirror.Scale, (CVector3<float>{-1, -1, -1}));
  EXPECT_EQ(mirror.Rotation, (CMatrix3{{1, 0, 0, 0, -1, 0, 0, 0, -1}}));

  const auto flat = DecomposeMatrixToRotation(ComposeScaledMatrix(CMatrix3::IDENTITY, {5, 6, 7}, {1, 0, 1}));
  // A scale of zero along one axis is enough to lose the rotation and all three scales.
  EXPECT_EQ(flat.Scale, CVector3<float>::ZERO);
  EXPECT_EQ(flat.Rotation, CMatrix3::IDENTITY);
}

}  // namespace
}  // namespace QV
