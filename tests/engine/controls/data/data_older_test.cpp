/*
 * Checks the data controls in the revision where times are floats. One test compares saved bytes
 * with layouts written by hand. The other saves a selector over a switcher over clips, loads it
 * and applies it through a node, so that the choice and the time shift made on the way down show
 * in the probes.
 */
#include <gtest/gtest.h>

#include "engine/controls/data/data_classes.h"
#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/data/data_selector_control.h"
#include "engine/controls/data/data_switcher_control.h"
#include "tests/engine/controls/data/probe.h"
#include "tests/engine/controls/data/stored_controls.h"

namespace QV {
namespace {

using namespace Testing;

TEST(OlderDataControls, WriteTheirOldLayouts) {
  const auto switcher = MakeObject<CDataSwitcherControl>();
  // The old layout keeps times and channels in two separate lists, and 99.5 is stored unrounded.
  switcher->Keys = {{{99.5f}, 1}};
  EXPECT_TRUE(SavesAs(switcher, Pack(1, 0, 0, 1, 99.5f, 1, 1)));

  const auto clips = MakeObject<CDataClipControl>();
  clips->Clips = {ClipAt(10.5f, 3, 4)};
  EXPECT_TRUE(SavesAs(
      clips, Pack(2, 0, 0, 1, 10.5f, 1, 2, 0, 1.f, 3, 1, 0.f, 0.f, 200.f, 4.f, 0.f, false, 0, false, 0)));
}

TEST(OlderDataControls, EvaluateAfterALoad) {
  // Loading creates objects from stored class names, so the classes have to be registered first.
  RegisterDataControlClasses();
  RegisterClass<CProbe>();
  const auto selector = MakeObject<CDataSelectorControl>();
  const auto switcher = MakeObject<CDataSwitcherControl>();
  const auto clips = MakeObject<CDataClipControl>();
  ASSERT_EQ(clips->AddSource(MakeObject<CProbe>(), true), QV_S_OK);
  clips->Clips = {ClipAt(100.5f, 0)};
  ASSERT_EQ(switcher->AddChannel(MakeObject<CProbe>()), QV_S_OK);
  ASSERT_EQ(switcher->AddChannel(clips), QV_S_OK);
  switcher->Keys = {{{0}, 0}, {{200.25f}, 1}};
  ASSERT_EQ(selector->AddChannel(switcher), QV_S_OK);

  const auto loaded = SaveAndLoad(selector.Get());
  ASSERT_TRUE(loaded);
  const auto node = MakeObject<CNode>();
  ASSERT_EQ(node->AddControl(loaded), QV_S_OK);
  auto& channels = dynamic_cast<CDataSwitcherControl&>(*loaded->GetChannel(0));
  auto& sources = dynamic_cast<CDataClipControl&>(*channels.GetChannel(1));
  EXPECT_EQ(sources.ControlStatic, clips->ControlStatic);
  // At 200 the key at 200.25 is not reached and channel 0 runs; at 350.5 the clips run, with 350.5
  // - 100.5 = 250.
  for (const Time time : {200.f, 350.5f}) ASSERT_EQ(node->ApplyControls(time), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CProbe&>(*channels.GetChannel(0)).TakeTime(), 200.f);
  EXPECT_EQ(dynamic_cast<CProbe&>(*sources.GetChannel(0)).TakeTime(), 250.f);
}

}  // namespace
}  // namespace QV
