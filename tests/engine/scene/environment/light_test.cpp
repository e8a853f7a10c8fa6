/*
 * Checks that spot, point and directional lights take their world values from their world matrix,
 * and that a point light loads from older layouts. The first test sets the matrix by hand and
 * calls ApplyControls before it reads the world location and direction; the second goes through
 * LoadLevel.
 */
#include "engine/scene/environment/light.h"

#include <gtest/gtest.h>

#include "tests/engine/core/math/near.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV {
namespace {

using namespace Testing;

TEST(Light, FollowsItsWorldMatrix) {
  const auto spot = MakeObject<CSpotLight>();
  const auto point = MakeObject<CPointLight>();
  const auto sun = MakeObject<CDirectionalLight>();
  spot->Location = point->Location = {1, 1, 1};
  // The scale of zero covers a matrix without an inverse, for which the direction must be zero.
  for (const float scale : {2.0f, 0.0f}) {
    for (CSpatial* light :
         {static_cast<CSpatial*>(spot), static_cast<CSpatial*>(point), static_cast<CSpatial*>(sun)}) {
      const CMatrix3 turn = Matrix3FromAxisAngle(CVector3<float>::UNIT_X, HALF_PI);
      light->WorldMatrix = ComposeScaledMatrix(turn, {1, 2, 3}, {scale, scale, scale});
      EXPECT_EQ(light->ApplyControls(0), QV_S_OK);
      // ComputeBoundingBox has to move the centre and leave this radius alone.
      light->WorldBound.Radius = 9;
      EXPECT_EQ(light->ComputeBoundingBox(), QV_S_OK);
      EXPECT_EQ(light->WorldBound.Centre, (CVector3<float>{1, 2, 3}));
      EXPECT_EQ(light->WorldBound.Radius, 9);
      std::set<CTamor*> objects;
      EXPECT_EQ(light->CollectDataControlledObjects(objects), QV_S_OK);
      EXPECT_EQ(objects, std::set<CTamor*>{light});
    }
    // The turn takes (1, 1, 1) to (1, -1, 1), which is then scaled and moved by (1, 2, 3). With
    // scale 2 that gives (3, 0, 5).
    const CVector3<float> place{1 + scale, 2 - scale, 3 + scale}, direction{0, scale ? 1.f : 0.f, 0};
    EXPECT_THAT(spot->WorldLocation, Near(place));
    EXPECT_THAT(point->WorldLocation, Near(place));
    EXPECT_THAT(spot->WorldDirection, Near(direction));
    EXPECT_THAT(sun->WorldDirection, Near(direction));
  }
}

TEST(Light, LoadsOldLayouts) {
  for (const int version : {102, 200, 201}) {
    ByteWriter levels;
    levels << version / 100 << version % 100 << CVector3<float>{1, 2, 3};
    // Before 2.00 a float stood here that must be skipped, hence a value that no field may show.
    // The multiplier came with 2.01 and is 1 without it.
    if (version < 200) levels << 99.f;
    if (version > 200) levels << 4.f;
    // The 1 and 5 start the next level, which has a version of its own, 1.05.
    levels << false << 1 << 5 << CVector3<float>{7, 8, 9};
    const auto light = LoadLevel<CPointLight>(25 + 36, levels);
    ASSERT_TRUE(light) << version;
    EXPECT_EQ(light->Rgb, (CVector3<float>{1, 2, 3}));
    EXPECT_EQ(light->Multiplier, version > 200 ? 4 : 1);
    EXPECT_FALSE(light->CastShadow);
    EXPECT_EQ(light->Location, (CVector3<float>{7, 8, 9}));
    EXPECT_EQ(light->Range, 1.6402824e17f);
  }
}

}  // namespace
}  // namespace QV
