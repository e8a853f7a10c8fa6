/*
 * Checks the two materials that are built from others, CMultiMaterial with its list and
 * CBlendMaterial with two materials and a mask. Validity isn't their own: they pass Validate and
 * Invalidate on to their parts and derive IsValid from them. Further tests cover cloning, older
 * layouts and deep nesting.
 */
#include "engine/scene/materials/combined_materials.h"

#include <gtest/gtest.h>

#include "engine/scene/materials/standard_material.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/scene/linked_level.h"

namespace QV {
namespace {

using namespace Testing;

class CombinedMaterials : public testing::Test {
 protected:
  const CPointer<CStandardMaterial> a = MakeObject<CStandardMaterial>(), b = MakeObject<CStandardMaterial>(),
                                    mask = MakeObject<CStandardMaterial>();
  const CPointer<CMultiMaterial> multi = MakeObject<CMultiMaterial>();
  const CPointer<CBlendMaterial> blend = MakeObject<CBlendMaterial>();
};

TEST_F(CombinedMaterials, AreValidWhileTheirMaterialsAre) {
  // Without any parts both count as valid.
  EXPECT_TRUE(multi->IsValid() && blend->IsValid());
  multi->SubMaterials = {a, nullptr, b};
  blend->Material0 = a;
  blend->Material1 = b;
  blend->BlendMask = mask;
  for (CMaterial* material : std::initializer_list<CMaterial*>{multi, blend}) {
    EXPECT_FALSE(material->IsValid());
    material->Validate();
    EXPECT_TRUE(material->IsValid() && a->IsValid() && b->IsValid());
    // The mask takes no part in validity: it is neither validated with the blend nor invalidated
    // with it.
    EXPECT_FALSE(mask->IsValid());
    // One invalid part is enough to make the whole invalid.
    b->Invalidate();
    EXPECT_FALSE(material->IsValid());
    mask->Validate();
    material->Invalidate();
    EXPECT_FALSE(a->IsValid());
    EXPECT_TRUE(mask->IsValid());
    // The next round starts with the same parts and expects all of them to be invalid again.
    mask->Invalidate();
  }
}

TEST_F(CombinedMaterials, KeepTheirEmptyPlacesWhenCloned) {
  multi->SubMaterials = {a, nullptr, b, a};
  CPointer<CBase> copy, clone;
  PointerMap map;
  ASSERT_EQ(multi->CloneWithMap(clone, map), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CMultiMaterial&>(*clone).SubMaterials,
            (std::vector<CPointer<CBase>>{map.at(a), nullptr, map.at(b), map.at(a)}));
  ASSERT_EQ(multi->CreateCopy(copy), QV_S_OK);
  EXPECT_FALSE(copy->HasContent());
  multi->SubMaterials = {nullptr};
  // A list with nothing but an empty place still counts as content.
  EXPECT_TRUE(multi->HasContent());
}

// The identifiers 90 and 91 lead to objects, 7 leads nowhere.
TEST_F(CombinedMaterials, LoadOldLayouts) {
  // The cube map records can't become objects before their class is registered.
  RegisterSceneObjectClasses();
  const Bytes textures = (ByteWriter() << CubeMapRecord(90) << CubeMapRecord(91)).bytes;
  for (const int version : {109, 200, 201}) {
    SCOPED_TRACE(version);
    ByteWriter start, links;
    start << version / 100 << version % 100;
    // Before 2.00 another byte follows the version.
    if (version < 200) start << uint8_t{1};
    for (const uint32_t identifier : {90, 7, 91}) {
      if (version >= 201) links << uint64_t{identifier};
      else links << identifier;
    }
    const auto list =
        LoadLinkedLevel<CMultiMaterial>(12, ByteWriter() << start.bytes << 3 << links.bytes, textures);
    ASSERT_TRUE(list);
    // A link that leads nowhere leaves an empty place; it doesn't shorten the list.
    ASSERT_EQ(list->SubMaterials.size(), 3u);
    EXPECT_TRUE(list->SubMaterials[0] && !list->SubMaterials[1] && list->SubMaterials[2]);

    const auto mixture =
        LoadLinkedLevel<CBlendMaterial>(36, ByteWriter() << start.bytes << 0.25f << links.bytes, textures);
    ASSERT_TRUE(mixture);
    EXPECT_EQ(mixture->Blend, 0.25f);
    // The 7 stands in the middle, where the link to Material0 belongs.
    EXPECT_TRUE(mixture->BlendMask && !mixture->Material0 && mixture->Material1);
  }
}

TEST_F(CombinedMaterials, AskEachMaterialOnce) {
  CPointer<CMaterial> top = a;
  for (int level = 0; level < 60; ++level) {
    const auto above = MakeObject<CMultiMaterial>();
    // Both places lead to the same material, so 60 levels make 2^60 paths down to a. The test ends
    // in reasonable time only if a material reached twice isn't walked through again.
    above->SubMaterials = {top, top};
    top = above;
  }
  top->Validate();
  EXPECT_TRUE(top->IsValid() && a->IsValid());
  top->Invalidate();
  EXPECT_FALSE(top->IsValid());
}

}  // namespace
}  // namespace QV
