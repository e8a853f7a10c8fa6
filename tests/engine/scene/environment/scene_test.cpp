/*
 * Checks how scenes, skies, water and post effects load from older layouts, and how scenes and
 * post effects share the objects they link to. The loading tests write a level for each minor
 * version, with numbers that show their own position, and compare the fields after LoadLevel. The
 * sharing tests run one object through CreateCopy, CloneWithMap and AssignTo, which treat links
 * differently: a copy may keep or drop them, a clone gets clones of the linked objects, and an
 * assignment hands over the same objects and reports what the target lost.
 */
#include "engine/scene/environment/scene.h"

#include <gtest/gtest.h>

#include "engine/scene/environment/post_effect.h"
#include "engine/scene/environment/sky.h"
#include "engine/scene/environment/water.h"
#include "engine/scene/nodes/node_lite.h"
#include "tests/engine/geometry/stored_level.h"

namespace QV {
namespace {

using namespace Testing;

// Links to objects that the file doesn't have.
void WriteLinks(ByteWriter& level, int count, bool wide) {
  for (int i = 1; i <= count; ++i) {
    if (wide) level << uint64_t{90};
    else level << uint32_t{90};
  }
}

void WriteFloats(ByteWriter& level, int count) {
  // The count starts again at 1 with each call, so a value gives the position within its own run
  // of floats.
  for (int i = 1; i <= count; ++i) level << static_cast<float>(i);
}

TEST(Scene, LoadsOldLayouts) {
  for (const int minor : {0, 1, 2, 3, 4, 5}) {
    ByteWriter level;
    level << 2 << minor;
    // The seventh link came with 2.01, and links are eight bytes wide from 2.03.
    WriteLinks(level, minor >= 1 ? 7 : 6, minor >= 3);
    WriteFloats(level, 7);
    level << true;
    WriteFloats(level, 7);
    if (minor >= 2) {
      level << true << 0.25f << 1.f << false;
      WriteFloats(level, 4);
      level << 10;
      // This link is eight bytes wide even in 2.02, where the links at the start still have four.
      WriteLinks(level, 1, true);
    }
    if (minor >= 4) {
      level << true << 1.f << 2.f << 3.f << true << 1 << 5.f << 0;
      WriteFloats(level, 11);
      level << 12 << true << 13.f;
    }
    if (minor >= 5) level << 0;

    const auto scene = LoadLevel<CScene>(243 + 4 * 4, level);
    ASSERT_TRUE(scene) << minor;
    // The colour is the last four of the first seven floats; Glowness is the last of the second
    // seven.
    EXPECT_EQ(scene->BackgroundColor, (CColor{4, 5, 6, 7}));
    EXPECT_EQ(scene->Glowness, 7);
    EXPECT_EQ(scene->HDRGlareType, EGlareType{minor >= 2 ? 10 : 0});
    EXPECT_EQ(scene->SSAOContrast, minor >= 4 ? 3 : 0.06f);
    EXPECT_EQ(scene->ToonLevel, (std::vector<float>{0, 0.4f, 0.8f, 1}));
    EXPECT_EQ(scene->PaintWeight, minor >= 4 ? 13 : 3);
    // Links were written, but none leads to an object, so the scene counts as having no content.
    EXPECT_FALSE(scene->ToonInterSectionLine || scene->HasContent());
  }
}

TEST(Scene, SharesAttachedObjects) {
  const auto scene = MakeObject<CScene>(), target = MakeObject<CScene>();
  const auto object = MakeObject<CNodeLite>(), old = MakeObject<CNodeLite>();
  EXPECT_EQ(scene->SetAttachedObject(0, nullptr), QV_E_INVALIDARG);
  // Places run from 0 to 7, so 8 is the first one out of range. Neither refused call may leave
  // anything behind.
  EXPECT_EQ(scene->SetAttachedObject(8, object), QV_E_OUTOFRANGE);
  EXPECT_FALSE(scene->HasContent());
  EXPECT_EQ(scene->SetAttachedObject(0, object), QV_S_OK);
  EXPECT_EQ(scene->SetAttachedObject(7, object), QV_S_OK);
  // The empty place in front must survive cloning and assignment, or the later entries would
  // shift.
  scene->MoreAttachedObjects = {nullptr, object};
  scene->BlurRadius = 1;

  CPointer<CBase> copy, clone;
  ASSERT_EQ(scene->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CScene&>(*copy).AttachedObjects, scene->AttachedObjects);
  // A copy shares the eight fixed places but starts with an empty list of further objects.
  EXPECT_TRUE(dynamic_cast<CScene&>(*copy).MoreAttachedObjects.empty());
  EXPECT_EQ(dynamic_cast<CScene&>(*copy).BlurRadius, 1);

  PointerMap map;
  ASSERT_EQ(scene->CloneWithMap(clone, map), QV_S_OK);
  const auto& cloned = dynamic_cast<CScene&>(*clone);
  EXPECT_EQ(cloned.AttachedObjects[0], map.at(object));
  // One object in two places is cloned once, and both places lead to that clone.
  EXPECT_EQ(cloned.AttachedObjects[7], map.at(object));
  EXPECT_EQ(cloned.MoreAttachedObjects, (std::vector<CPointer<CBase>>{nullptr, map.at(object)}));

  ASSERT_EQ(target->SetAttachedObject(2, old), QV_S_OK);
  ReleaseList released;
  ASSERT_EQ(scene->AssignTo(target, released), QV_S_OK);
  EXPECT_EQ(target->AttachedObjects, scene->AttachedObjects);
  EXPECT_EQ(target->MoreAttachedObjects, scene->MoreAttachedObjects);
  // Assignment hands over links and not plain values: the target keeps its own 7 although the
  // source has 1.
  EXPECT_EQ(target->BlurRadius, 7);
  // The list receives the object that the target held before, once.
  ASSERT_EQ(released.size(), 1u);
  EXPECT_EQ(released[0].Object(), old);
}

TEST(Sky, LoadsOldLayouts) {
  ByteWriter level;
  // The link 90 is written as a four-byte integer, the width it had in 2.00.
  level << 2 << 0 << 90 << true;
  const auto sky = LoadLevel<CSky>(17, level);
  ASSERT_TRUE(sky);
  EXPECT_TRUE(sky->FogIncluded);
}

TEST(Water, LoadsOldLayouts) {
  for (const int minor : {0, 1, 2}) {
    ByteWriter level;
    level << 2 << minor;
    WriteLinks(level, 1, minor >= 2);
    WriteFloats(level, 3);
    level << true;
    // Layout 2.00 has 14 floats here and later ones 15. The extra one is last, so ReflectBlurness
    // is 14 in both cases and RefractBlurness is 0 where it is missing.
    WriteFloats(level, 6 + (minor >= 1 ? 9 : 8));
    level << false << true;
    const auto water = LoadLevel<CWater>(95, level);
    ASSERT_TRUE(water) << minor;
    EXPECT_EQ(water->RefractRate, 7);
    EXPECT_EQ(water->ReflectBlurness, 14);
    EXPECT_EQ(water->RefractBlurness, minor >= 1 ? 15 : 0);
    EXPECT_TRUE(water->BlurRefract && !water->BlurReflect);
    // These layouts hold no softness, so it stays at 0.
    EXPECT_EQ(water->Softness, 0u);
  }
}

TEST(PostEffect, LoadsOldLayouts) {
  ByteWriter level;
  // The 3 is the length of the text that follows.
  level << 1 << 0 << false << 2 << 3;
  level.Text("fx!");
  // One variable and then one sampler follow, each list led by its count.
  level << 1 << 5 << CVector4{1, 2, 3, 4};
  level << 1 << uint64_t{90} << 3 << 2 << 1 << 0 << CColor{5, 6, 7, 8};
  const auto effect = LoadLevel<CPostEffect>(29, level);
  ASSERT_TRUE(effect);
  EXPECT_EQ(effect->SupportedSystem, ESupportedSystem::SS_DX10);
  EXPECT_EQ(std::string(effect->Source.begin(), effect->Source.end()), "fx!");
  ASSERT_EQ(effect->Variables.size(), 1u);
  EXPECT_EQ(effect->Variables[0].Data, (CVector4{1, 2, 3, 4}));
  ASSERT_EQ(effect->CustomSamplers.size(), 1u);
  EXPECT_EQ(effect->CustomSamplers[0].AddressU, ETextureAddressing::TA_Border);
  EXPECT_EQ(effect->CustomSamplers[0].BorderColor, (CColor{5, 6, 7, 8}));
  EXPECT_FALSE(effect->HasContent());
}

TEST(PostEffect, SharesItsTextures) {
  const auto effect = MakeObject<CPostEffect>(), target = MakeObject<CPostEffect>();
  const auto texture = MakeObject<CNodeLite>(), old = MakeObject<CNodeLite>();
  effect->CustomSamplers.resize(3);
  effect->CustomSamplers[0].Texture = effect->CustomSamplers[2].Texture = texture;
  CPointer<CBase> copy, clone;
  ASSERT_EQ(effect->CreateCopy(copy), QV_S_OK);
  // Unlike the places of a scene, the samplers are left out of a copy altogether.
  EXPECT_TRUE(dynamic_cast<CPostEffect&>(*copy).CustomSamplers.empty());
  PointerMap map;
  ASSERT_EQ(effect->CloneWithMap(clone, map), QV_S_OK);
  const auto& samplers = dynamic_cast<CPostEffect&>(*clone).CustomSamplers;
  // The middle sampler has no texture but must keep its place in the clone.
  ASSERT_EQ(samplers.size(), 3u);
  EXPECT_EQ(samplers[0].Texture, map.at(texture));
  EXPECT_EQ(samplers[2].Texture, map.at(texture));

  target->CustomSamplers.resize(1);
  target->CustomSamplers[0].Texture = old;
  ReleaseList released;
  ASSERT_EQ(effect->AssignTo(target, released), QV_S_OK);
  // The target had one sampler and must have grown to three to hold this one.
  EXPECT_EQ(target->CustomSamplers[2].Texture, texture);
  ASSERT_EQ(released.size(), 1u);
  EXPECT_EQ(released[0].Object(), old);
}

}  // namespace
}  // namespace QV
