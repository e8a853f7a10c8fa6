/*
 * Places a local transform under a parent, with flags that keep the parent's translation, rotation
 * or scale away, and then undoes it. The transforms carry a matrix along with separate scale and
 * rotation parts, and the tests check that both follow the same flags. Local factors stand on the
 * left of products, as vectors are rows. The last test holds the one-step placement to the result
 * of the two separate steps.
 */
#include "engine/core/math/world_parts.h"

#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

class WorldParts : public RandomMath {
 protected:
  // The stretch axes are the identity and the sign is positive, so scale acts along the local axes
  // before the rotation.
  CWorldParts Parts(const CVector3<float>& scale) {
    return RtsToWorldParts({1, scale, {}, AnyRotation(), AnyVector(-5, 5)});
  }

  // Built anew for each test, parent before local, since both draw from the same random numbers.
  CWorldParts parent = Parts({1, 2, 3});
  CWorldParts local = Parts({2, 2, 1});
};

TEST_F(WorldParts, FlagsKeepPartsOfTheParentAway) {
  const CMatrix3 scaled = MultiplyMatrix3(local.WorldScale, parent.WorldScale);
  const CMatrix3 rotated = MultiplyMatrix3(local.WorldRotate, parent.WorldRotate);
  const CMatrix3 linear = Matrix4GetRotation3(local.WorldMatrix);
  // Single bits are enough: 0x10 keeps the rotation away and leaves the parent's scale as its
  // linear part, and 0x80 does the reverse.
  struct {
    int32_t inherited;
    CMatrix3 scale, rotate, parentLinear;
  } const cases[] = {
      {0, scaled, rotated, Matrix4GetRotation3(parent.WorldMatrix)},
      {OWN_TRANSLATION, scaled, rotated, Matrix4GetRotation3(parent.WorldMatrix)},
      {0x10, scaled, local.WorldRotate, parent.WorldScale},
      {0x80, local.WorldScale, rotated, parent.WorldRotate},
      {OWN_ROTATION | OWN_SCALE, local.WorldScale, local.WorldRotate, CMatrix3::IDENTITY},
  };
  for (const auto& [inherited, scale, rotate, parentLinear] : cases) {
    SCOPED_TRACE(inherited);
    CWorldParts world = local;
    ComposeWorldWithParent(world, parent, inherited);
    EXPECT_EQ(world.WorldScale, scale);
    EXPECT_EQ(world.WorldRotate, rotate);
    EXPECT_THAT(Matrix4GetRotation3(world.WorldMatrix), NearMatrix(MultiplyMatrix3(linear, parentLinear)));

    // The position goes through the parent's full matrix even when rotation or scale are kept
    // away. Those flags affect the linear part alone; OWN_TRANSLATION takes off the parent's
    // offset afterwards.
    CVector3<float> position = Vec3TransformCoord(local.WorldMatrix.Translation(), parent.WorldMatrix);
    if (inherited & OWN_TRANSLATION) position -= parent.WorldMatrix.Translation();
    EXPECT_THAT(world.WorldMatrix.Translation(), Near(position));
  }
}

TEST_F(WorldParts, ParentSpaceUndoesComposition) {
  for (const int32_t inherited : {0, 0x001, 0x008, 0x040, 0x1F8, 0x1FF, 0x200}) {
    SCOPED_TRACE(inherited);
    CMatrix4 matrix = local.WorldMatrix;
    ComposeMatrixWithParent(matrix, parent, inherited);
    // Taken before the matrix is moved back, so that the point goes through the inverse on its
    // own.
    CVector3<float> point = matrix.Translation();
    MatrixToParentSpace(matrix, parent, inherited);
    EXPECT_THAT(matrix, NearMatrix(local.WorldMatrix, 1e-4f));
    PointToParentSpace(point, parent.WorldMatrix, inherited);
    EXPECT_THAT(point, Near(local.WorldMatrix.Translation(), 1e-4f));
  }
}

TEST_F(WorldParts, IdentityParentChangesNothing) {
  parent.WorldMatrix = CMatrix4::IDENTITY;  // its other parts, out of date, don't count
  CWorldParts world = local;
  // Rotation isn't flagged here, so using the parent's stale WorldRotate would show in the result.
  ComposeWorldWithParent(world, parent, OWN_TRANSLATION | OWN_SCALE);
  MatrixToParentSpace(world.WorldMatrix, parent, OWN_SCALE);
  EXPECT_EQ(world.WorldScale, local.WorldScale);
  EXPECT_EQ(world.WorldRotate, local.WorldRotate);
  EXPECT_EQ(world.WorldMatrix, local.WorldMatrix);
}

TEST(PlaceInWorld, GivesTheSameBitsAsTheTwoSteps) {
  const CRts local{-1, {2, 0.3f, 5}, {}, CQuaternion::MakeRotationAxis({1, 2, 3}, 0.7f), {4, -5, 6}};
  const CRts above{1, {1, 7, 0.1f}, local.Rotate, CQuaternion::MakeRotationAxis({0, 1, 1}, 2), {1, 2, 3}};
  for (const CWorldParts& parent : {CWorldParts(), RtsToWorldParts(above)}) {
    CWorldParts expected = RtsToWorldParts(local), placed;
    ComposeWorldWithParent(expected, parent, 0);
    PlaceInWorld(placed, local, &parent, 0);
    // Comparing bytes also tells 0 from -0, which compare equal as floats.
    EXPECT_EQ(std::memcmp(&placed, &expected, sizeof placed), 0);
  }
}

}  // namespace
}  // namespace QV
