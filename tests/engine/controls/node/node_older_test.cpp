/*
 * Saves three older node controls, reloads them and applies them to a node, then checks when a
 * clip starts to show its source's key. The layer and selection controls reach the node through
 * clip controls, which read a source at the time since the clip's start, while the fade control is
 * added directly.
 */
#include <gtest/gtest.h>

#include "engine/controls/node/node_attribute_control.h"
#include "engine/controls/node/node_classes.h"
#include "engine/controls/node/node_clip_controls.h"
#include "engine/controls/node/node_layer_control.h"
#include "engine/controls/node/node_sel_control.h"
#include "engine/scene/nodes/sel_node.h"
#include "tests/engine/controls/data/stored_controls.h"

namespace QV {
namespace {

using namespace Testing;
using enum ETransitionType;

TEST(OlderNodeControls, WriteTheirOldLayoutsAndEvaluateAfterALoad) {
  RegisterNodeControlClasses();
  const auto layer = MakeObject<CNodeLayerControl>();
  layer->Keys = {{{0}, 4, {}}, {{99.5f}, 7, {}}, {{1000}, 8, {}}};
  const auto sel = MakeObject<CNodeSelControl>();
  sel->Keys = {{{0}, -2}, {{99.5f}, 3}};
  const auto fade = MakeObject<CNodeAttributeControl>();
  fade->Keys = {{{{{0.5f}, TT_STEP}}, 0}, {{{{400.5f}}}, 1}};
  EXPECT_TRUE(SavesAs(layer, Pack(1, 0, 3, 0.f, 99.5f, 1000.f, 3, 4, 7, 8)));
  EXPECT_TRUE(SavesAs(sel, Pack(1, 0, 2, 0.f, 99.5f, 2, -2, 3)));
  EXPECT_TRUE(SavesAs(fade, Pack(1, 0, 2, 0.5f, 400.5f, 2, 0.f, 1.f, 2, 1.f, 1.f, 2, 1, 0)));

  const auto layers = MakeObject<CNodeLayerClipControl>();
  const auto sels = MakeObject<CNodeSelDataClipControl>();
  ASSERT_EQ(layers->AddSource(layer, false), QV_S_OK);
  ASSERT_EQ(sels->AddSource(sel, false), QV_S_OK);
  // Index 0 picks the first source added. At 200.5 the clip is 100.25 into its source, past the
  // key at 99.5 but short of the one at 1000, hence layer 7 and selection 3.
  layers->Clips = sels->Clips = {ClipAt(100.25f, 0)};

  const auto node = MakeObject<CSelNode>();
  for (CControl* control : std::initializer_list<CControl*>{layers, sels, fade})
    ASSERT_EQ(node->AddControl(SaveAndLoad(control)), QV_S_OK);
  ASSERT_EQ(node->CTamor::ApplyControls(200.5f), QV_S_OK);
  EXPECT_EQ(node->RtLayer.value, 7u);
  EXPECT_EQ(node->SelNodeNo.value, 3);
  // The key's own time moved into node time: 100.25 + 99.5.
  EXPECT_EQ(node->SelTime.value, 199.75f);
  // 200.5 is halfway from 0.5 to 400.5.
  EXPECT_EQ(node->OpacityFactor.value, 0.5f);
}

TEST(OlderNodeControls, AClipShowsItsSourcesFirstKeyOnTime) {
  const auto early = MakeObject<CNodeSelControl>(), late = MakeObject<CNodeSelControl>();
  early->Keys = {{{0}, 1}};
  const auto clips = MakeObject<CNodeSelDataClipControl>();
  for (const auto& source : {early, late}) ASSERT_EQ(clips->AddSource(source, false), QV_S_OK);
  const auto node = MakeObject<CSelNode>();
  ASSERT_EQ(node->AddControl(clips), QV_S_OK);
  for (const float framesPerSecond : {24.f, 30.f, 60.f}) {
    const auto at = [=](int frame) { return static_cast<float>(frame) * 1000 / framesPerSecond; };
    late->Keys = {{{at(5)}, 2}};
    for (int start = 1; start < 60; ++start) {
      // In float, at(start + 5) - at(start) can land slightly below at(5), yet the late key must
      // count as reached.
      clips->Clips = {ClipAt(0, 0), ClipAt(at(start), 1)};
      ASSERT_EQ(node->CTamor::ApplyControls(at(start + 5)), QV_S_OK);
      EXPECT_EQ(node->SelNodeNo.value, 2) << framesPerSecond << " frames a second, " << start;
    }
  }
}

}  // namespace
}  // namespace QV
