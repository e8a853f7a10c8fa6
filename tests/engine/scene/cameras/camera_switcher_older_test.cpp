#include <gtest/gtest.h>

#include "engine/core/core_classes.h"
#include "engine/scene/cameras/camera_switcher.h"
#include "engine/scene/cameras/camera_switcher_control.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/core/older_content.h"

namespace QV::Testing {
namespace {

TEST(OlderCameraSwitcher, StoresTheKeysOfItsControlAndLeavesThemWhereTheyAre) {
  RegisterCoreClasses();
  RegisterSceneObjectClasses();
  const auto switcher = MakeObject<CCameraSwitcher>();
  const auto first = MakeObject<CCamera>(), second = MakeObject<CCamera>();
  switcher->Mode = ECameraMode::CM_Switch;
  switcher->OwnCamera = first;
  switcher->SubObject = second;
  switcher->SelectedCamera = second.Get();
  const auto control = MakeObject<CCameraSwitcherControl>();
  control->Keys = {{{0}, second.Get()}, {{41.5f}, first.Get()}, {{45}, second.Get()}};
  ASSERT_EQ(switcher->AddControl(control), QV_S_OK);

  ByteWriter levels = TamorLevelWith();
  levels << 1 << 3 << 3 << IdOf(second) << IdOf(first) << IdOf(second) << 3 << 0.f << 41.5f << 45.f;
  levels << IdOf(first) << 1 << IdOf(second) << uint64_t{0} << IdOf(second);
  EXPECT_TRUE(HasRecord(SaveRoot(switcher), *switcher, levels));

  const CPointer<CCameraSwitcher> loaded = ExpectSameAfterLoad(switcher.Get());
  ASSERT_TRUE(loaded);
  ASSERT_EQ(loaded->ApplyControls(42), QV_S_OK);
  EXPECT_EQ(loaded->UpdatedCamera.Object(), loaded->OwnCamera.Get());
}

}  // namespace
}  // namespace QV::Testing
