/*
 * Checks that updating, collecting, saving and releasing objects hold up when their links are
 * stale, circular, very long or shared many times. Each test builds such a structure from nodes
 * and controls, runs one operation on it and checks the result. Class registration is shared
 * through the fixture, since one of the tests loads its objects back from their saved form.
 */
#include <gtest/gtest.h>

#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/spring_control.h"
#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "engine/scene/cameras/camera.h"
#include "engine/scene/cameras/camera_switcher.h"
#include "engine/scene/materials/combined_materials.h"
#include "tests/engine/controls/scene.h"

// Being weak, the function has a null address when no sanitizer runtime defines it. The allocation
// test checks for this before it calls it.
extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                                       void (*)(const volatile void*));

namespace QV::Testing {
namespace {

class SafeEvaluation : public testing::Test {
 protected:
  // This runs before each test, so in one process the classes are registered repeatedly.
  SafeEvaluation() {
    RegisterCoreClasses();
    RegisterTransformClasses();
  }
};

TEST_F(SafeEvaluation, ALinkToWhatIsGoneIsNullAndIsSavedSo) {
  const auto root = MakeObject<CNode>();
  const auto look = MakeObject<CLookAtControl>();
  ASSERT_EQ(root->AddChild(new CNode), QV_S_OK);
  ASSERT_EQ(root->AddControl(look), QV_S_OK);
  look->Keys.emplace_back().TargetObject = root->GetChild(0);
  // The copy shows that a link handed on loses its object as well, not just the one in the key.
  const CLink<CSpatial> copy = look->Keys[0].TargetObject;

  // The root was the owner of the child, and links don't keep it alive. If a new child gets the
  // old address, a link that compared bare addresses would take it for the old one.
  root->RemoveAllChildren();
  ASSERT_EQ(root->AddChild(new CNode), QV_S_OK);  // may well get the same address
  EXPECT_FALSE(copy);
  EXPECT_TRUE(root->UpdateControls(0).Ok());
  const CPointer<CNode> loaded = SaveAndLoad(root.Get());
  EXPECT_FALSE(static_cast<CLookAtControl&>(*loaded->Controls).Keys.at(0).TargetObject);
}

TEST_F(SafeEvaluation, ObjectsMayFollowEachOtherInALongRowOrARing) {
  constexpr int32_t count = 50'000;
  for (const bool ring : {false, true}) {
    std::vector<CPointer<CNode>> nodes(count);
    for (CPointer<CNode>& node : nodes) (node = MakeObject<CNode>())->Dirty = true;
    // In a row the last node gets no link, so there are 49,999; in a ring it links back to the
    // first node. The expected depth is the number of links. A search that nested a call for each
    // link would go as many calls deep, and in a ring it would never end.
    for (size_t i = 0; i < nodes.size() - !ring; ++i) {
      const auto link = MakeObject<CLinkControl>();
      link->Keys.emplace_back().LinkObject = nodes[(i + 1) % count];
      ASSERT_EQ(nodes[i]->AddControl(link), QV_S_OK);
    }
    DepthCounter depth;
    ASSERT_EQ(nodes[0]->GetDataUpdateDepthWithParent(0, depth), QV_S_OK);
    EXPECT_EQ(depth, count - !ring);
  }
}

TEST_F(SafeEvaluation, CollectingMeetsEachObjectOnce) {
  const auto camera = MakeObject<CCamera>();
  const auto switcher = MakeObject<CCameraSwitcher>();
  switcher->Mode = ECameraMode::CM_Browse;
  switcher->SelectedCamera = switcher->FollowCamera = camera.Get();
  camera->SubObject = switcher;
  // Each material holds the one before it twice, so 60 levels make about 2^60 ways down. The walk
  // ends in sensible time just if it remembers what it has met. Camera and switcher also refer to
  // each other, which adds a ring.
  for (int level = 0; level < 60; ++level) {
    const auto material = MakeObject<CMultiMaterial>();
    material->SubMaterials.assign(2, camera->ExtraSubObject);
    camera->ExtraSubObject = CPointer<CBase>(material);
  }
  std::set<CTamor*> objects;
  ASSERT_EQ(camera->CollectDataControlledObjects(objects), QV_S_OK);
  EXPECT_EQ(objects, std::set<CTamor*>{switcher});
}

TEST_F(SafeEvaluation, NoControlComesToStandBelowItself) {
  const auto outer = MakeObject<CRTSLayerControl>(), inner = MakeObject<CRTSLayerControl>();
  // Once inner stands below outer, adding outer to inner would close a ring of owners. It is
  // refused as a channel and as a control alike, and so is a layer as its own channel.
  ASSERT_EQ(outer->AddChannel(inner), QV_S_OK);
  EXPECT_EQ(inner->AddChannel(outer), QV_E_INVALIDARG);
  EXPECT_EQ(outer->AddChannel(outer), QV_E_INVALIDARG);
  EXPECT_EQ(inner->AddControl(outer), QV_E_INVALIDARG);
}

TEST_F(SafeEvaluation, ReleasingAllocatesNothing) {
  if (!__sanitizer_install_malloc_and_free_hooks) GTEST_SKIP() << "only the sanitizer counts allocations";
  auto root = MakeObject<CNode>();
  // All hundred controls share one spring set and are its members, so the release has to take each
  // of them off the set as well as undo the tree.
  auto springs = MakeObject<CSpringData>();
  for (int i = 0; i < 100; ++i) {
    const auto node = MakeObject<CNode>();
    const auto layer = MakeObject<CRTSLayerControl>();
    const auto spring = MakeObject<CSpringControl>();
    (spring->SpringData = springs)->AddMember(spring);
    ASSERT_TRUE(layer->AddChannel(spring).Ok() && node->AddControl(layer).Ok() && root->AddChild(node).Ok());
  }
  // It is static so that the lambda can count without a capture; one with captures would not
  // convert to the plain function pointer that the hook takes.
  static size_t allocations = 0;
  __sanitizer_install_malloc_and_free_hooks([](const volatile void*, size_t) { ++allocations; },
                                            [](const volatile void*) {});
  // The set's handle goes first, so that the last reference to it falls while the tree is
  // released, within the counted stretch.
  springs = nullptr;
  root = nullptr;
  // The count is copied before the check, whose own allocations would otherwise be counted too.
  const size_t counted = allocations;
  EXPECT_EQ(counted, 0u);
}

}  // namespace
}  // namespace QV::Testing
