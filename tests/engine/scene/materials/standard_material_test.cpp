/*
 * Checks the standard material: loading from each layout since 1.09, sharing of textures, and
 * collection of the video tracks behind its textures. MakeLevel writes a level for a given version
 * and number of channels, with values that encode their group and channel. The loading test works
 * out from the same two numbers what each channel must hold. The remaining tests fill the Texture
 * places by hand.
 */
#include "engine/scene/materials/standard_material.h"

#include <gtest/gtest.h>

#include "engine/scene/cameras/camera_switcher_control.h"
#include "engine/scene/materials/textures.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/scene/linked_level.h"

namespace QV {
namespace {

using namespace Testing;

// The size of a level of 2.06 with 12 channels: 97 bytes up to the count, 4 for it, 96 of links,
// 48 of weights, twice 96 for translation and scale, 4, 48 of rotations, 5 and 4.
constexpr size_t PRESENT_SIZE = 498;

// A level whose values say where they stand, with the texture 90 in each channel.
ByteWriter MakeLevel(int version, int channels) {
  ByteWriter level;
  // Writes the same number several times per channel, so channel 3 with a first value of 200 and
  // two values gives 203 twice.
  const auto writeChannels = [&](float first, int values) {
    for (int channel = 0; channel < channels; ++channel) {
      for (int i = 0; i < values; ++i) level << first + static_cast<float>(channel);
    }
  };
  level << version / 100 << version % 100;
  // Before 2.00 a byte stands ahead of the floats, and from 2.00 on one stands behind them.
  if (version < 200) level << true;
  for (int i = 1; i <= 22; ++i) level << static_cast<float>(i);
  if (version >= 200) level << true;
  level << channels;
  for (int channel = 0; channel < channels; ++channel) {
    if (version >= 202) level << uint64_t{90};
    else level << uint32_t{90};
  }
  if (version >= 200) writeChannels(100, 1);
  if (version >= 201) writeChannels(200, 2);
  if (version >= 201) writeChannels(300, 2);
  if (version >= 203) level << 2;
  if (version >= 204) writeChannels(400, 1);
  if (version >= 205) level << true << 500.f;
  if (version >= 206) level << 600.f;
  return level;
}

TEST(StandardMaterial, LoadsOldLayouts) {
  RegisterSceneObjectClasses();
  // The counts other than 12 test the limits: channels beyond the twelfth must be read past, and
  // missing ones keep their defaults.
  const std::pair<int, int> cases[] = {{109, 12}, {200, 12}, {201, 12}, {202, 14}, {203, 12},
                                       {204, 5},  {205, 12}, {206, 0},  {206, 20}};
  for (const auto& [version, channels] : cases) {
    SCOPED_TRACE(testing::Message() << version << " with " << channels);
    const auto material =
        LoadLinkedLevel<CStandardMaterial>(PRESENT_SIZE, MakeLevel(version, channels), CubeMapRecord(90));
    ASSERT_TRUE(material);
    EXPECT_EQ(material->Filter, (CVector3<float>{10, 11, 12}));
    EXPECT_EQ(material->SoftThresh, 22);
    EXPECT_TRUE(material->TwoSided);
    EXPECT_FALSE(material->IsValid());
    EXPECT_EQ(material->DiffTexBlend, ETextureBlendType{version >= 203 ? 2 : 0});
    EXPECT_EQ(material->AlphaThreshold, version >= 205);
    EXPECT_EQ(material->AlphaRefValue, version >= 205 ? 500 : 0.5f);
    EXPECT_EQ(material->ShadowRefValue, version >= 206 ? 600 : 0.2f);
    for (int i = 0; i < 12; ++i) {
      const auto channel = static_cast<size_t>(i);
      // In 2.04 with 5 channels, channel 3 has weight 103, translation 203, scale 303 and rotation
      // 403, while channel 5 falls back to 1, 0, 1 and 0.
      const auto expected = [&](int since, float first, float otherwise) {
        return version >= since && i < channels ? first + static_cast<float>(i) : otherwise;
      };
      // Levels before 2.00 hold no weights, and glow and refraction then get weights of their own.
      // From 2.00 a missing channel has weight 1.
      const float oldWeight = version >= 200 ? 1 : i == TT_Glow ? 0.2f : i == TT_Refraction ? 0 : 1;
      const float translate = expected(201, 200, 0), scale = expected(201, 300, 1);
      EXPECT_EQ(static_cast<bool>(material->Texture[channel]), i < channels);
      EXPECT_EQ(material->GetTextureWeightRef(channel), expected(200, 100, oldWeight));
      EXPECT_EQ(material->GetTexUvTranslate(channel), (CVector2{translate, translate}));
      EXPECT_EQ(material->GetTexUvScale(channel), (CVector2{scale, scale}));
      EXPECT_EQ(material->GetTexUvRotate(channel), expected(204, 400, 0));
    }
  }
  ByteWriter negative = MakeLevel(206, 0);
  const int32_t count = -1;
  // The count of channels lies behind the version, 22 floats and one byte. A negative count must
  // make loading fail.
  std::memcpy(negative.bytes.data() + 8 + 22 * 4 + 1, &count, sizeof count);
  EXPECT_FALSE(LoadLinkedLevel<CStandardMaterial>(PRESENT_SIZE, negative, {}));
}

TEST(StandardMaterial, SharesItsTexturesButNotWithAClone) {
  const auto material = MakeObject<CStandardMaterial>(), target = MakeObject<CStandardMaterial>();
  const auto texture = MakeObject<CCubeMap>(), old = MakeObject<CCubeMap>();
  material->Texture[0] = material->Texture[11] = texture;
  material->Validate();
  target->Texture[3] = old;

  CPointer<CBase> copy, clone;
  ASSERT_EQ(material->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CStandardMaterial&>(*copy).Texture, material->Texture);
  // A copy takes over the validity, but an assignment leaves the target invalid.
  EXPECT_TRUE(dynamic_cast<CStandardMaterial&>(*copy).IsValid());

  ReleaseList released;
  ASSERT_EQ(material->AssignTo(target, released), QV_S_OK);
  EXPECT_EQ(target->Texture, material->Texture);
  EXPECT_FALSE(target->IsValid());
  // The target's texture in place 3 is released although the source has nothing to put there.
  ASSERT_EQ(released.size(), 1u);
  EXPECT_EQ(released[0].Object(), old);

  PointerMap map;
  ASSERT_EQ(material->CloneWithMap(clone, map), QV_S_OK);
  const auto& textures = dynamic_cast<CStandardMaterial&>(*clone).Texture;
  EXPECT_EQ(textures[0], map.at(texture));
  // Both places held one texture, so they share one clone.
  EXPECT_EQ(textures[11], map.at(texture));
}

TEST(StandardMaterial, HasItsVideosEvaluated) {
  const auto material = MakeObject<CStandardMaterial>();
  const auto video = MakeObject<CVideoMap>();
  video->VideoTrack = MakeObject<CVideoTrack>();
  ASSERT_EQ(video->VideoTrack->AddControl(MakeObject<CCameraSwitcherControl>()), QV_S_OK);
  material->Texture[1] = video;
  std::set<CTamor*> objects;
  EXPECT_EQ(material->CollectDataControlledObjects(objects), QV_S_OK);
  // The result holds the track alone, neither the material nor the video map on the way to it.
  EXPECT_EQ(objects, (std::set<CTamor*>{video->VideoTrack}));
}

}  // namespace
}  // namespace QV
