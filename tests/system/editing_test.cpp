/*
 * Plays random scenes, removes a control, a channel or the clips from them, and compares the
 * result with the same scene after a save and a load. A loaded scene has no memory of earlier
 * frames, so a difference means that something of the removed part has stayed behind. Two further
 * tests build small scenes by hand, to follow a kept evaluation order and the values that were set
 * before a control ran.
 */
#include <gmock/gmock.h>

#include "engine/controls/deform/ffd_data_clip_control.h"
#include "engine/controls/deform/ffd_data_layer_control.h"
#include "engine/controls/morph/morph_weight_controls.h"
#include "engine/controls/node/node_attribute_control.h"
#include "engine/controls/node/node_mask_controls.h"
#include "engine/controls/node/node_sel_control.h"
#include "plugins/repacker/engine_classes.h"
#include "tests/engine/core/copies.h"
#include "tests/system/playing.h"
#include "tests/system/random/random_scenes.h"

// After an edit, a scene shows what it shows when it is saved and loaded.
namespace QV::Testing {
namespace {

// Takes something out of a list control, if it is one of those.
template <typename... Lists>
bool RemoveFromList(CControl& control, Dice& dice) {
  // Returns whether something was taken out. A control of another class and a list without
  // channels both give false, so that the caller can try something else.
  const auto remove = [&]<typename List>(List* list) {
    if (!list || list->ChannelList.empty()) return false;
    // Only some of the list classes have clips. For those, one way to edit is to drop the clips
    // and leave the channels in place.
    if constexpr (requires { list->Clips; }) {
      if (dice.OneIn(3)) return list->Clips.clear(), true;
    }
    if (dice.OneIn(2)) return list->RemoveAllChannels().Ok();
    // Picks one of the first two channels. The remainder keeps the index at 0 if there is only
    // one.
    return list->RemoveChannel(list->ChannelList[dice.Below(2) % list->ChannelList.size()]).Ok();
  };
  // Stops at the first class for which something was removed, so a control loses one thing at
  // most.
  return (remove(dynamic_cast<Lists*>(&control)) || ...);
}

// Takes a data control out of the chain of some object, or something out of the control.
void RemoveOne(CNode& scene, Dice& dice) {
  // Holds the addresses of the links themselves, not of the controls. That way the head of a chain
  // and a place in its middle are cut in the same manner.
  std::vector<CPointer<CControl>*> links;
  for (CBase* object : ListObjects(scene)) {
    auto* target = dynamic_cast<CTamor*>(object);
    if (!target) continue;
    for (auto* link = &target->Controls; *link; link = &(*link)->NextControl) {
      if ((*link)->IsDataControl()) links.push_back(link);
    }
  }
  if (links.empty()) return;
  CPointer<CControl>& link = *links[dice.Below(static_cast<uint32_t>(links.size()))];
  // In half of the cases a list control is edited and stays in its chain. If the chosen control is
  // no list, or nothing could be removed from it, the control itself goes.
  if (dice.OneIn(2) &&
      RemoveFromList<CDataClipControl, CDataSelectorControl, CDataSwitcherControl, CNodeMaskLayerControl,
                     CNodeMaskClipControl, CFFDDataLayerControl, CFFDDataClipControl,
                     CMorphWeightLayerControl, CMorphWeightClipControl>(*link, dice))
    return;
  // Keeps the control alive once the link no longer holds it. It has to be detached from the rest
  // of the chain and from its target afterwards.
  const CPointer<CControl> removed = link;
  link = removed->NextControl;
  removed->NextControl = nullptr;
  EXPECT_EQ(removed->SetTarget(nullptr), QV_S_OK);
}

// When the scene is cloned, if at all, relative to the edit.
enum class Copied { Never, Before, After };

// Plays a scene, edits it, and compares it or a copy of it with one that is loaded after the edit.
std::string CompareEdited(CNode& played, Dice& dice, Copied copied) {
  Time time = 0;
  for (int frame = 0; frame < 3; ++frame) {
    time = static_cast<Time>(100 * dice.Below(12));
    EXPECT_EQ(EvaluateScene(played, time), QV_S_OK);
  }
  // With Before, the edit goes to the clone and the played scene remains whole. Otherwise the
  // played scene itself is edited.
  const CPointer<CNode> edited = copied == Copied::Before ? CloneOf(played) : CPointer<CNode>(&played);
  RemoveOne(*edited, dice);
  const CPointer<CNode> shown = copied == Copied::After ? CloneOf(*edited) : edited;
  CNode& scene = *shown;
  const auto loaded = LoadRoot<CNode>(SaveRoot(&scene));
  // Only asks for the same result from both, since an edited scene may also fail to evaluate.
  EXPECT_EQ(EvaluateScene(scene, time), EvaluateScene(*loaded, time));
  // The flags come from the loaded scene but are applied to both lists, so both scenes have to
  // list the same objects in the same order.
  std::vector<bool> visible = FindVisible(*loaded);
  // A video that its track no longer plays stands still, and the file has its own values.
  const std::vector<CBase*> objects = ListObjects(*loaded);
  for (size_t i = 0; i < objects.size(); ++i)
    visible[i] = visible[i] && !objects[i]->DynamicCast(CVideo::Info);
  return Differences(*loaded, ListSeen(Inspector(*loaded), visible), ListSeen(Inspector(scene), visible),
                     1e-4);
}

constexpr RandomFamily FAMILIES[] = {
    {"selecting", AddSelecting}, {"deforming", AddDeforming},    {"styles", AddStyles},
    {"cameras", AddCameras},     {"skinned", AddMovingSteadily}, {"videos", AddVideos},
    {"lights", AddLights},       {"materials", AddMaterial},
};

// Raise it to search for longer.
constexpr uint32_t SEEDS = 50;

class EditedScenes : public testing::TestWithParam<RandomFamily> {};

TEST_P(EditedScenes, ShowNothingOfWhatWasRemoved) {
  RegisterEngineClasses();
  for (uint32_t seed = 0; seed < SEEDS; ++seed) {
    for (const Copied copied : {Copied::Never, Copied::Before, Copied::After}) {
      const auto scene = LoadStill(SaveRoot(MakeRandomScene(GetParam(), seed)));
      // The dice start anew from the same seed for each way of copying, so all three begin with
      // the same rolls.
      Dice dice(seed);
      EXPECT_THAT(CompareEdited(*scene, dice, copied), testing::IsEmpty())
          << "seed " << seed << ", copied " << static_cast<int>(copied);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Of, EditedScenes, testing::ValuesIn(FAMILIES),
                         [](const auto& family) { return family.param.name; });

// The next choice arranges the objects anew, after the selector's controls have run.
TEST(EditedScene, ShowsTheNextChoiceOfAKeptOrder) {
  const auto scene = MakeObject<CNode>();
  auto& selector = Sample::AddChild<CSelNode>(*scene, u"Selector");
  for (const auto* name : {u"First", u"Second"}) Sample::AddChild(selector, name);
  auto& choice = Sample::AddControl<CNodeSelControl>(selector);
  choice.Mask = ~0u;
  // The first child is chosen from 0 on, and the second from 1000 on.
  for (const int32_t child : {0, 1}) Sample::AddKey(choice.Keys, 1000 * child).Sel = child;
  auto& timeline = Sample::AddControl<CDataClipControl>(selector);
  Sample::AddKey(Sample::AddClip<CNodeAttributeControl>(timeline, 0).Keys, 0).Opacity = 0.25f;
  Sample::AddKey(timeline.Clips, 5000).ClipID = 0;
  // Found once and used for both evaluations. The edit between them has to take effect without
  // another Find.
  SceneOrder order;
  EXPECT_EQ(order.Find(*scene, 0), QV_S_OK);
  EXPECT_EQ(order.Evaluate(500), QV_S_OK);
  timeline.Clips.pop_back();
  EXPECT_EQ(order.Evaluate(1000), QV_S_OK);
  EXPECT_EQ(selector.SelNodeNo, 1);
  EXPECT_EQ(selector.OpacityFactor, 0.25f);
}

TEST(EditedScene, KeepsWhatTheHostHasSet) {
  const auto scene = MakeObject<CNode>();
  auto& selector = Sample::AddChild<CSelNode>(*scene, u"Selector");
  auto& mesh = Sample::AddChild<CTriMesh>(*scene, u"Mesh");
  Sample::MakeSheet(mesh, 2, 2);
  for (const auto* name : {u"First", u"Second"}) Sample::AddChild(selector, name);
  const auto fade = MakeObject<CNodeAttributeControl>();
  Sample::AddKey(fade->Keys, 0).Opacity = 0.25f;
  Sample::Check(selector.AddControl(fade));
  // From here to the first evaluation, values are set directly, as a host would do it. They must
  // come back or stay when no control drives them.
  selector.SelNodeNo = 1;
  selector.OpacityFactor = 0.5f;
  EXPECT_EQ(mesh.ResizeWorldXYZ(1), QV_S_OK);
  mesh.WorldXYZ[0] = CVector3<float>::ONE;
  selector.Modified = false;

  EXPECT_EQ(EvaluateScene(*scene, 0), QV_S_OK);
  EXPECT_EQ(selector.OpacityFactor, 0.25f);
  // Drops the fade without any call to the control. The next evaluation must then bring back 0.5,
  // the opacity from before the fade ran, and not keep 0.25.
  selector.Controls = nullptr;
  SceneOrder order;
  EXPECT_EQ(order.Find(*scene, 0), QV_S_OK);
  EXPECT_EQ(order.Evaluate(0), QV_S_OK);
  EXPECT_EQ(selector.OpacityFactor, 0.5f);
  EXPECT_EQ(selector.SelNodeNo, 1);
  EXPECT_EQ(mesh.WorldXYZ[0], CVector3<float>::ONE);
  // Evaluating must not mark the object as changed, although its opacity was overwritten and
  // restored.
  EXPECT_FALSE(selector.Modified);
}

}  // namespace
}  // namespace QV::Testing
