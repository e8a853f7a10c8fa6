#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/data/data_selector_control.h"
#include "engine/controls/data/data_switcher_control.h"
#include "engine/controls/media/boolean_control.h"
#include "engine/controls/transform/blink_control.h"
#include "engine/controls/transform/flexi_control.h"
#include "engine/controls/transform/keyframe_clip_control.h"
#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/path_control.h"
#include "engine/controls/transform/rts_selector_control.h"
#include "engine/controls/transform/rts_switcher_control.h"
#include "engine/geometry/billboard.h"
#include "engine/geometry/path.h"
#include "engine/scene/nodes/billboard_node.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

CSpatial& AddBall(CNode& props) {
  auto& path = AddChild<CPath>(props, u"Flight", {0, 20, 0});
  path.Color = {1, 1, 0};
  path.CtrlXYZ = {{-30, 0, 0}, {0, 10, 25}, {30, 0, 0}};
  path.CtrlUp.resize(path.CtrlXYZ.size());
  Check(path.Update());

  auto& ball = AddChild<CTriMesh>(props, u"Ball");
  MakeSheet(ball, 2, 2);
  auto& flight = AddControl<CPathControl>(ball);
  for (const Time time : {TIME_ZERO, END}) {
    auto& key = AddKey(flight.Keys, time);
    key.RefPath = &path;
    key.PathTime = time == END ? 1.0f : 0.0f;
    key.Follow = true;
  }
  return ball;
}

// It rolls, changes its track, and is pulled to the ball in the end.
CSpatial& AddCart(CNode& props, CSpatial& ball) {
  auto& cart = AddChild(props, u"Cart");
  auto& tracks = AddControl<CRTSSwitcherControl>(cart);
  Move(AddChannel<CKeyframeControl>(tracks), END, {}, {40, 0, 0});
  Move(AddChannel<CKeyframeClipControl>(tracks), END, {0, 5, 0}, {40, 15, 0}, 1);
  AddKey(tracks.Keys, 0).Channel = 0;
  AddKey(tracks.Keys, MIDDLE).Channel = 1;

  auto& pull = AddControl<CBlinkControl>(cart);
  pull.Dst = &ball;
  AddKey(pull.Keys, MIDDLE).Weight = 0;
  AddKey(pull.Keys, END).Weight = 0.5f;
  return cart;
}

// It slides by itself until the cart takes it along.
void AddHat(CNode& props, CSpatial& cart) {
  auto& choice = AddControl<CRTSSelectorControl>(AddChild(props, u"Hat"));
  Move(AddChannel<CKeyframeControl>(choice), END, {5, 0, 0}, {15, 0, 0});
  auto& ride = AddChannel<CLinkControl>(choice);
  ride.Priority = 1;
  auto& key = AddKey(ride.Keys, MIDDLE);
  key.LinkObject = &cart;
  key.Adjust.Translate = {0, 0, 3};
}

// A sheet in the wind, held by its upper row.
void AddFlag(CNode& props) {
  constexpr int32_t width = 2, height = 3;
  auto& pole = AddChild(props, u"Flag", {-20, 0, 30});
  const auto cloth = MakeObject<CFlexiData>();
  cloth->Dimension = {width, width};
  cloth->WindForce = {0, 20, 0};
  for (int32_t i = 0; i < width * height; ++i) {
    const Vector place{static_cast<float>(i % width), 0, -static_cast<float>(i / width)};
    auto& control = AddControl<CFlexiControl>(AddChild(pole, u"Cloth", place));
    control.FlexiData = cloth;
    control.Fixed = i < width;
    cloth->AddMember(&control);
    cloth->Nodes.emplace_back().Mass = control.Fixed ? 0 : 1;
    if (i % width) cloth->Springs.push_back({.LengthRest = 1, .NodeIndex1 = i - 1, .NodeIndex2 = i});
    if (i >= width) cloth->Springs.push_back({.LengthRest = 1, .NodeIndex1 = i - width, .NodeIndex2 = i});
  }
}

// Shown in the first half by one control, and in the second as the clips of another say.
void AddSign(CNode& props) {
  auto& sign = AddChild<CBillboard>(AddChild<CBillboardNode>(props, u"Post", {25, 5, 0}), u"Sign");
  MakeCard(sign);
  auto& halves = AddControl<CDataSwitcherControl>(sign);
  AddKey(halves.Keys, 0).Channel = 0;
  AddKey(halves.Keys, MIDDLE).Channel = 1;
  AddKey(AddChannel<CBooleanControl>(halves).Keys, 0).Boolean = true;

  auto& clips = AddChannel<CDataClipControl>(AddChannel<CDataSelectorControl>(halves));
  auto& flash = AddClip<CBooleanControl>(clips, MIDDLE);
  AddKey(flash.Keys, 0).Boolean = false;
  AddKey(flash.Keys, 300).Boolean = true;
}

}  // namespace

void AddProps(CNode& scene) {
  auto& props = AddChild(scene, u"Props");
  AddHat(props, AddCart(props, AddBall(props)));
  AddFlag(props);
  AddSign(props);
}

}  // namespace QV::Sample
