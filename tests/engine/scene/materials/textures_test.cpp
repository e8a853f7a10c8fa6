/*
 * Checks that textures, terrains and height map materials load from older layouts, and that a
 * blend texture leaves its textures out of a copy. The loading tests append two cube map records
 * to the file, so that links to 90 and 91 find an object while zero stays empty.
 */
#include "engine/scene/materials/textures.h"

#include <gtest/gtest.h>

#include "engine/scene/environment/terrain.h"
#include "engine/scene/materials/height_map_material.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/scene/linked_level.h"

namespace QV {
namespace {

using namespace Testing;

// The constructor registers the classes before each test, since loading makes objects from class
// names.
class Textures : public testing::Test {
 protected:
  Textures() { RegisterSceneObjectClasses(); }

  const Bytes cubeMaps = (ByteWriter() << CubeMapRecord(90) << CubeMapRecord(91)).bytes;
};

// Textures of before 2.00 have a byte more in the level of all textures.
TEST_F(Textures, LoadOldLayouts) {
  const auto map = LoadLinkedLevel<CTextureMap>(
      8 + 20, ByteWriter() << 1 << 9 << uint8_t{1} << 1 << 9 << 3 << uint32_t{90}, cubeMaps);
  ASSERT_TRUE(map && map->Image);
  // The level stores 3 and the object has 2, so this old layout counts channels from one.
  EXPECT_EQ(map->UvwChannel, 2);
  // Taking one from the lowest integer would overflow, so the test asks that such a level still
  // loads.
  const auto lowest = LoadLinkedLevel<CTextureMap>(20, ByteWriter() << 1 << 9 << INT32_MIN << 0, {});
  ASSERT_TRUE(lowest);

  const auto relief = LoadLinkedLevel<CNormalBumpTex>(
      34, ByteWriter() << 2 << 0 << false << true << 2.f << 3.f << uint32_t{0} << uint32_t{91}, cubeMaps);
  ASSERT_TRUE(relief);
  EXPECT_TRUE(!relief->NormalEnable && relief->BumpEnable && !relief->NormalTexture && relief->BumpTexture);
  EXPECT_EQ(relief->BumpScale, 3);

  const auto blend = LoadLinkedLevel<CBlendTex>(
      32, ByteWriter() << 2 << 0 << 2.f << 3.f << uint32_t{90} << uint32_t{91}, cubeMaps);
  ASSERT_TRUE(blend && blend->Texture0 && blend->Texture1);
  // Both links must find their own record, not the same one twice.
  EXPECT_NE(blend->Texture0, blend->Texture1);
  EXPECT_EQ(blend->Weight1, 3);
}

TEST_F(Textures, LeaveTheirPartsOutOfACopy) {
  const auto blend = MakeObject<CBlendTex>(), target = MakeObject<CBlendTex>();
  blend->Weight1 = 0.5f;
  blend->Texture1 = MakeObject<CCubeMap>();
  target->Texture0 = MakeObject<CCubeMap>();
  EXPECT_TRUE(blend->HasContent());
  CPointer<CBase> copy;
  ASSERT_EQ(blend->CreateCopy(copy), QV_S_OK);
  EXPECT_FALSE(copy->HasContent());
  EXPECT_EQ(dynamic_cast<CBlendTex&>(*copy).Weight1, 0.5f);
  ReleaseList released;
  // A target of another class is refused, and the list stays empty, as the count after the next
  // call shows.
  EXPECT_EQ(blend->AssignTo(MakeObject<CCubeMap>(), released), QV_E_BADFORMAT);
  ASSERT_EQ(blend->AssignTo(target, released), QV_S_OK);
  // An empty place in the source clears the target's texture, which is then the single released
  // object.
  EXPECT_TRUE(!target->Texture0 && target->Texture1 == blend->Texture1);
  EXPECT_EQ(released.size(), 1u);
}

TEST_F(Textures, LoadOldTerrains) {
  for (const int minor : {0, 1, 2}) {
    ByteWriter level;
    level << 2 << minor;
    // The first link is eight bytes wide from 2.01, and the second object came with 2.02.
    if (minor >= 1) level << uint64_t{90};
    else level << uint32_t{90};
    if (minor >= 2) level << uint64_t{91};
    const auto terrain = LoadLinkedLevel<CTerrain>(24, level, cubeMaps);
    ASSERT_TRUE(terrain) << minor;
    EXPECT_TRUE(terrain->PrimaryObject);
    EXPECT_EQ(static_cast<bool>(terrain->SecondaryObject), minor >= 2);
  }

  ByteWriter level;
  level << 1 << 0;
  for (int i = 1; i <= 11; ++i) level << static_cast<float>(i);
  level << true;
  // The numbering goes on across the flag, so BumpMapWeight, the first float behind it, is 12 and
  // BumpUvScaleZ, the last, is 29.
  for (int i = 12; i <= 29; ++i) level << static_cast<float>(i);
  level << uint64_t{90} << uint64_t{0} << uint64_t{91};
  const auto material = LoadLinkedLevel<CHeightMapMaterial>(153, level, cubeMaps);
  ASSERT_TRUE(material);
  EXPECT_TRUE(material->NormalMap && !material->IsValid());
  EXPECT_EQ(material->DetailMapWeight, 1);
  EXPECT_EQ(material->BumpMapWeight, 12);
  EXPECT_EQ(material->BumpUvTransform.Rotate, 27);
  EXPECT_EQ(material->BumpUvScaleZ, 29);
  // The zero link in the middle must leave MapObject2 empty without moving 91 forward.
  EXPECT_TRUE(material->MapObject1 && !material->MapObject2 && material->MapObject3);
}

}  // namespace
}  // namespace QV
