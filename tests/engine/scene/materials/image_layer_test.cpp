/*
 * Checks where an image layer ends up in the world and how it loads from older layouts. MakeLevel
 * writes the level, with or without a version in front, and ExpectValues holds the checks that
 * both loading tests share. The first of them goes through LoadLinkedLevel. The other drives a
 * Loader by hand, because the version has to be given from outside.
 */
#include "engine/scene/materials/image_layer.h"

#include <gtest/gtest.h>

#include "engine/core/loader.h"
#include "engine/core/math/angle.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/core/math/near.h"
#include "tests/engine/scene/linked_level.h"

namespace QV {
namespace {

using namespace Testing;

TEST(ImageLayer, KnowsItsPlaceInTheWorld) {
  const auto layer = MakeObject<CImageLayer>();
  const auto expectPlace = [&layer](const CMatrix4& world, const CVector2& place, float width, float height) {
    layer->WorldMatrix = world;
    EXPECT_EQ(layer->ApplyControls(0), QV_S_OK);
    EXPECT_EQ(layer->ProjPos, place);
    EXPECT_FLOAT_EQ(layer->ProjWidth, width);
    EXPECT_FLOAT_EQ(layer->ProjHeight, height);
  };
  // With an identity matrix the layer is 2 wide and 2 high; a scale of 3 and 4 then makes it 6 by
  // 8.
  expectPlace({}, {0, 0}, 2, 2);
  const CMatrix3 turn = Matrix3FromAxisAngle(CVector3<float>::UNIT_Z, HALF_PI);
  // After the quarter turn the diagonal is zero in X and Y, so the size can't be read from there.
  // The second round also shows that sizes don't build up, as 6 times 3 would be 18.
  for (const CMatrix3& rotation : {CMatrix3(), turn})
    expectPlace(ComposeScaledMatrix(rotation, {5, 6, 7}, {3, 4, 1}), {5, 6}, 6, 8);
  std::set<CTamor*> objects;
  EXPECT_EQ(layer->CollectDataControlledObjects(objects), QV_S_OK);
  EXPECT_EQ(objects, (std::set<CTamor*>{layer}));
}

// Up to 2.03 a list of further objects follows the image.
ByteWriter MakeLevel(bool hasHeader, int minor) {
  // Links are eight bytes wide from 2.03; a level without a version has four-byte links.
  const bool wide = hasHeader && minor >= 3;
  ByteWriter level;
  if (hasHeader) level << 2 << minor;
  for (int i = 1; i <= 7; ++i) level << static_cast<float>(i);
  for (const int value : {8, 9, 10, 11, 1, 0, 1}) level << value;
  level << true << false;
  // This is the value for IsFitScreen, which a level without a version lacks.
  if (hasHeader) level << true;
  level << 4;
  const auto link = [&](uint32_t identifier) {
    if (wide) level << uint64_t{identifier};
    else level << identifier;
  };
  link(90);
  if (!hasHeader || minor < 4) {
    // Neither link has a record, but both must be read past to reach the end of the level.
    level << 2;
    link(91);
    link(92);
  }
  return level;
}

void ExpectValues(const CImageLayer& layer) {
  EXPECT_EQ(layer.ProjHeight, 5);
  EXPECT_EQ(layer.ScreenPos, (CVector2{6, 7}));
  EXPECT_EQ(layer.Column, 11);
  EXPECT_EQ(layer.HeightType, EImageLayerCoordType::CT_Screen);
  EXPECT_TRUE(layer.Tiled && !layer.BlurByDOF);
  EXPECT_EQ(layer.PivotType, EImageLayerPivotType::PT_RightTop);
  EXPECT_TRUE(layer.Image);
}

TEST(ImageLayer, LoadsOldLayouts) {
  RegisterSceneObjectClasses();
  for (const int minor : {1, 2, 3, 4}) {
    SCOPED_TRACE(minor);
    const auto layer = LoadLinkedLevel<CImageLayer>(79, MakeLevel(true, minor), CubeMapRecord(90));
    ASSERT_TRUE(layer);
    ExpectValues(*layer);
    EXPECT_TRUE(layer->IsFitScreen);
  }
}

// Files of version 2.00 have headers, but not here.
TEST(ImageLayer, LoadsFilesWithoutItsVersion) {
  RegisterSceneObjectClasses();
  const Bytes file = FileWithLevel<CImageLayer>(79, MakeLevel(false, 0));
  // The file's header is cut off, so that the section starts with the layer's record.
  const Bytes section =
      (ByteWriter() << Bytes(file.begin() + FIRST_RECORD, file.end()) << CubeMapRecord(90)).bytes;
  const CMemoryIo io(section);
  LoadAllowance allowance(0);
  // The 200 tells the loader the version that the level itself doesn't state.
  Loader loader(section, 200, io, allowance);
  std::vector<CPointer<CBase>> objects;
  while (!loader.AtEnd()) {
    std::string_view name;
    ASSERT_EQ(loader.ReadName(name), QV_S_OK);
    ASSERT_EQ(loader.ReadObject(name, Loader::UnknownClass::Refused, objects.emplace_back()), QV_S_OK);
  }
  // The image's record comes after the layer that links to it, so links are resolved once all
  // objects are read.
  ASSERT_EQ(loader.Link(), QV_S_OK);
  ASSERT_EQ(objects.size(), 2u);
  const auto& layer = dynamic_cast<CImageLayer&>(*objects[0]);
  ExpectValues(layer);
  EXPECT_FALSE(layer.IsFitScreen);
}

}  // namespace
}  // namespace QV
