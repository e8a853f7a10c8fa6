#include <gtest/gtest.h>

#include <numeric>

#include "engine/controls/data/data_classes.h"
#include "engine/controls/data/data_selector_control.h"
#include "engine/controls/node/node_attribute_control.h"
#include "engine/controls/node/node_channel_clip_controls.h"
#include "engine/controls/node/node_classes.h"
#include "engine/controls/node/node_clip_controls.h"
#include "engine/controls/node/node_layer_control.h"
#include "engine/controls/node/node_map_controls.h"
#include "engine/controls/node/node_mask_controls.h"
#include "engine/controls/node/node_patch_control.h"
#include "engine/controls/node/node_sel_control.h"
#include "engine/controls/node/post_effect_control.h"
#include "engine/core/core_classes.h"
#include "engine/scene/environment/post_effect.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/nodes/sel_node.h"
#include "tests/engine/controls/data/stored_controls.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/copies.h"

namespace QV {
namespace {

using namespace Testing;
using enum ETransitionType;
using Layers = std::vector<int32_t>;
using Masks = std::vector<uint32_t>;
using Priorities = std::vector<std::pair<int32_t, uint32_t>>;

ChannelCombination Pairs(std::vector<SpriteAngle> pairs) {
  return ChannelCombination(std::move(pairs));
}

template <typename T>
CPointer<T> Keyed(decltype(T::Keys) keys) {
  auto control = MakeObject<T>();
  control->Keys = std::move(keys);
  return control;
}

template <typename T, typename Source>
CPointer<T> Playing(std::initializer_list<CPointer<Source>> sources, std::vector<CClipKey> clips) {
  auto control = MakeObject<T>();
  for (const CPointer<Source>& source : sources) EXPECT_EQ(control->AddSource(source, false), QV_S_OK);
  control->Clips = std::move(clips);
  return control;
}

// Sprite 7 from the start, and beside it sprite 3, then 4 from 1000 on.
template <typename T>
CPointer<T> TwoChannels() {
  auto control = MakeObject<T>();
  control->Channels = {{{{0}, {7, 2}}}, {{{0}, {3, 1}}, {{1000}, {4, 1}}}};
  return control;
}
template <typename T>
CPointer<T> TwoMapChannels() {
  auto control = MakeObject<T>();
  const auto tracks = TwoChannels<CNodeChannelKeyBaseControl>()->Channels;
  for (const auto& track : tracks) {
    const auto channel = MakeObject<CNodeMapKeyControl>();
    for (const CNodeChannelKey& key : track) channel->Keys.push_back({key});
    EXPECT_EQ(control->AddChannel(channel), QV_S_OK);
  }
  return control;
}
CPointer<CLayerDataMap> LayerMap() {
  auto map = MakeObject<CLayerDataMap>();
  map->Entries = {{Pairs({{3, 1}, {7, 2}}), {4, 2, 0}}, {Pairs({{7, 2}, {4, 1}}), {1}}, {Pairs({}), {9}}};
  return map;
}

CPointer<CNodeMaskLayerControl> Uniting(std::initializer_list<CNodeMaskControl*> channels) {
  auto layer = MakeObject<CNodeMaskLayerControl>();
  for (CNodeMaskControl* channel : channels) {
    EXPECT_EQ(layer->AddChannel(channel), QV_S_OK);
    layer->ChannelWeights.back() = {{{}, 0}};
  }
  return layer;
}

class NodeControls : public testing::Test {
 protected:
  NodeControls() {
    for (int i = 0; i < 4; ++i) EXPECT_EQ(node->AddChild(MakeObject<CNode>()), QV_S_OK);
  }

  template <typename T>
  CPointer<T> Add(const CPointer<T>& control) {
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    return control;
  }
  const CSelNode& At(Time time) {
    EXPECT_EQ(node->ApplyControls(time), QV_S_OK);
    return *node;
  }

  const CPointer<CSelNode> node = MakeObject<CSelNode>();
};

TEST(Combinations, AreOrderedAsCollections) {
  const ChannelCombination ascending[] = {Pairs({}),
                                          Pairs({{1, 9}}),
                                          Pairs({{5, 1}}),
                                          Pairs({{5, 1}, {5, 2}}),
                                          Pairs({{5, 2}, {5, 1}}),
                                          Pairs({{UINT32_MAX, 0}, {6, 0}}),
                                          Pairs({{UINT32_MAX, 0}})};
  for (const auto& a : ascending) {
    for (const auto& b : ascending) EXPECT_EQ(ChannelCombinationLess()(a, b), &a < &b);
  }
}

TEST_F(NodeControls, ChannelKeysAreLookedUpTogether) {
  node->RelativeLayer = {7};
  const auto control = Add(TwoChannels<CNodeLayerChannelKeyControl>());
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  ASSERT_EQ(control->SetDataMap(LayerMap()), QV_S_OK);
  control->Frequency = 2;
  const std::pair<Time, Layers> cases[] = {{-5, {4, 2, 0}}, {500, {1}}, {499, {4, 2, 0}}};
  for (const auto& [time, layers] : cases) EXPECT_EQ(At(time).RelativeLayer, layers) << time;
  EXPECT_EQ(control->GetEndTime(), 1000);

  SpriteAngle value;
  EXPECT_EQ(control->GetChannelValue(2, 0, value), QV_E_OUTOFRANGE);
  control->Channels[0].push_back({{2000}, {7, 5}});
  EXPECT_EQ(At(1000).RelativeLayer, Layers{7}) << "an angle that the map lacks";
  EXPECT_EQ(control->ApplyControls(1000), QV_S_FALSE);
  control->Channels[0].clear();
  EXPECT_EQ(control->ApplyControls(500), QV_S_FALSE);
  control->Channels.clear();
  EXPECT_EQ(At(0).RelativeLayer, Layers{9});
}

TEST_F(NodeControls, ChannelKeysGoIntoClonesButNotIntoCopies) {
  const auto control = TwoChannels<CNodePatchChannelKeyControl>();
  ASSERT_EQ(control->SetDataMap(MakeObject<CPatchDataMap>()), QV_S_OK);
  control->DataMap->Entries[Pairs({{4, 1}, {7, 2}})] = {{1, 2}};
  CPointer<CBase> copy;
  ASSERT_EQ(control->CreateCopy(copy), QV_S_OK);
  auto& plain = dynamic_cast<CNodePatchChannelKeyControl&>(*copy);
  EXPECT_EQ(plain.GetChannelCount(), 0u);
  EXPECT_EQ(plain.DataMap, control->DataMap);

  const auto clone = CloneOf(*control);
  EXPECT_NE(clone->DataMap, control->DataMap);
  EXPECT_EQ(clone->ApplyControls(999), QV_S_FALSE);
  EXPECT_EQ(clone->ApplyControls(1000), QV_S_OK);
  ReleaseList released;
  EXPECT_EQ(control->AssignTo(MakeObject<CNodeLayerChannelKeyControl>(), released), QV_E_BADFORMAT);
}

TEST_F(NodeControls, ChannelClipsGiveTheirSourcesTheirMap) {
  const auto control = Add(MakeObject<CNodeLayerChannelClipControl>());
  ASSERT_EQ(control->SetDataMap(LayerMap()), QV_S_OK);
  ASSERT_EQ(control->AddSource(TwoChannels<CNodeLayerChannelKeyControl>(), false), QV_S_OK);
  ASSERT_EQ(control->AddSource(MakeObject<CNodeLayerChannelKeyControl>(), false), QV_S_OK);
  control->Clips = {ClipAt(500, 0), ClipAt(2000, 1)};
  const std::pair<Time, Layers> cases[] = {{0, {4, 2, 0}}, {1999, {1}}, {1499, {4, 2, 0}}, {2000, {9}}};
  for (const auto& [time, layers] : cases) EXPECT_EQ(At(time).RelativeLayer, layers) << time;
  EXPECT_EQ(control->GetEndTime(), 2000);

  const auto clone = CloneOf(*control);
  EXPECT_EQ(clone->GetChannel(1)->DataMap, clone->DataMap);
  EXPECT_EQ(
      Playing<CNodePatchChannelClipControl>({TwoChannels<CNodePatchChannelKeyControl>()}, {ClipAt(500, 0)})
          ->GetEndTime(),
      0);
}

TEST_F(NodeControls, MapChannelsHaveTimesOfTheirOwn) {
  const auto control = Add(TwoMapChannels<CNodeLayerMapControl>());
  control->Entries = LayerMap()->Entries;
  control->Frequency = 10;
  control->GetChannel(1)->Frequency = 2;
  EXPECT_EQ(At(499).RelativeLayer, (Layers{4, 2, 0}));
  EXPECT_EQ(At(500).RelativeLayer, Layers{1});
  EXPECT_EQ(control->GetEndTime(), 500);

  control->GetChannel(0)->Active = false;
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  EXPECT_EQ(control->CurrentLayers, Layers{1});
  ASSERT_EQ(control->RemoveChannel(control->GetChannel(0)), QV_S_OK);
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  EXPECT_TRUE(control->CurrentLayers.empty());
  ASSERT_EQ(control->RemoveAllChannels(), QV_S_OK);
  EXPECT_EQ(At(0).RelativeLayer, Layers{});  // the empty combination is not looked up

  const auto patches = TwoMapChannels<CNodePatchObjMapControl>();
  patches->Entries[Pairs({{3, 1}, {7, 2}})] = {{5, 6}};
  EXPECT_EQ(patches->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(patches->CurrentPatchPairs, (std::vector<PatchPair>{{5, 6}}));
  EXPECT_EQ(patches->ApplyControls(1000), QV_S_FALSE);
  EXPECT_TRUE(patches->CurrentPatchPairs.empty());
}

TEST_F(NodeControls, EachKeyedControlHasItsTimeBase) {
  const auto patch = Keyed<CNodePatchControl>({{{100}, {}}, {{1000}, {}}});
  const struct {
    CPointer<CControl> control;
    bool definedAt50;
    Time eventAt500;
  } cases[] = {
      {patch, true, 500},
      {Keyed<CNodeLayerControl>({{{100}, 0, {}}, {{1000}, 0, {}}}), true, 1000},
      {Keyed<CNodeSelControl>({{{100}}, {{1000}}}), false, 100},
      {Keyed<CNodeMaskControl>({{{100}, {}}, {{1000}, {}}}), false, 100},
  };
  for (const auto& [control, definedAt50, eventAt500] : cases) {
    SCOPED_TRACE(control->StoredName());
    control->Frequency = 2;
    control->Priority = 1;
    EXPECT_EQ(control->IsDefinedAt(50), definedAt50);
    CControl::Activity best{0, 0, 5};
    EXPECT_EQ(control->QueryLatestEvent(49, best), 0);
    EXPECT_EQ(control->QueryLatestEvent(500, best), 2);
    EXPECT_EQ(std::tuple(best.Start, best.End, best.Priority), std::tuple(eventAt500, eventAt500, 1.f));
    for (const float priority : {0.f, 1.f}) {  // between keys of the same time
      best = {100, 100, priority};
      EXPECT_EQ(control->QueryLatestEvent(100, best), priority < 1 ? 2 : 0);
    }
  }
  for (const Time time : {500, 499}) {
    EXPECT_EQ(patch->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(patch->LastIndex.value, time == 500 ? 1u : 0u);
  }
}

TEST_F(NodeControls, LayerKeysHold) {
  node->Layer = 3;
  const auto control = Add(Keyed<CNodeLayerControl>({{{100}, 5, {1, 2}}, {{200}, 6, {}}}));
  control->Frequency = 2;
  EXPECT_EQ(At(0).RtLayer.value, 5u);
  EXPECT_EQ(At(199).RtLayer.value, 5u);
  EXPECT_EQ(At(200).RtLayer.value, 6u);
  EXPECT_EQ(node->RelativeLayer, (Layers{1, 2}));
  control->Keys.clear();
  EXPECT_EQ(control->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(node->RtLayer.value, 3u);

  node->RtLayer = 8;
  EXPECT_EQ(Add(MakeObject<CNodeLayerClipControl>())->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(node->RtLayer.value, 3u);
}

TEST_F(NodeControls, OpacityEasesByTheLaterKey) {
  const auto control = Add(Keyed<CNodeAttributeControl>({{{{0}}, 0.2f}, {{{1000}}, 0.8f}}));
  EXPECT_FLOAT_EQ(At(500).OpacityFactor, 0.5f);
  EXPECT_FLOAT_EQ(At(1250).OpacityFactor, 0.8f);
  control->Repeat = ERepeatType::RT_WRAP;
  EXPECT_FLOAT_EQ(At(1250).OpacityFactor, 0.35f);
  control->Keys[1].TransitionType = TT_STEP;
  EXPECT_FLOAT_EQ(At(999).OpacityFactor, 0.2f);
  control->Keys.clear();
  control->Active = false;
  node->OpacityFactor = 0;
  EXPECT_FLOAT_EQ(At(0).OpacityFactor, 0.2f);
  control->Active = true;
  EXPECT_FLOAT_EQ(At(0).OpacityFactor, 1);
}

TEST_F(NodeControls, SelectionSetsTheBitsOfItsMask) {
  const auto control =
      Add(Keyed<CNodeSelControl>({{{50}, 21}, {{100}, 21}, {{200}, 3}, {{300}, 3}, {{400}, -2}}));
  const struct {
    uint32_t mask;
    int32_t before;
    Time time;
    int32_t shown;
    Time since;
  } cases[] = {{15, 40, 150, 37, 0},
               {UINT32_MAX, 48, 350, 3, 200},
               {0, 48, 250, 48, 200},
               {15, -1, 0, 21, 0},
               {15, 48, 400, -2, 400}};
  for (const auto& [mask, before, time, shown, since] : cases) {
    control->Mask = mask;
    node->SelNodeNo = before;
    EXPECT_EQ(control->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(std::pair(node->SelNodeNo.value, node->SelTime.value), std::pair(shown, since)) << time;
  }
  control->Keys.clear();
  node->SelNodeNo = 53;
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  EXPECT_EQ(std::pair(node->SelNodeNo.value, node->SelTime.value), std::pair(48, 0));

  EXPECT_EQ(Add(MakeObject<CNodeSelDataClipControl>())->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(node->SelNodeNo.value, 0);
}

TEST_F(NodeControls, MaskLayerUnitesItsWeightedChannels) {
  const auto first = Keyed<CNodeMaskControl>({{{0}, {3, 5}}, {{100}, {7}}});
  const auto second = Keyed<CNodeMaskControl>({{{0}, {5, 9, 9}}});
  first->Priority = -2.7f;
  second->Priority = 1e30f;
  const auto layer = Add(Uniting({first, second}));
  ASSERT_EQ(layer->AddChannel(Keyed<CNodeMaskControl>({{{0}, {11}}})), QV_S_OK);
  EXPECT_EQ(At(50).RtMasks, (Masks{3, 5, 9}));
  EXPECT_EQ(node->RtMaskPriorities, (Priorities{{-2, 3}, {-2, 5}, {INT32_MAX, 5}, {INT32_MAX, 9}}));

  second->Keys.clear();
  EXPECT_EQ(At(100).RtMaskPriorities, (Priorities{{-2, 7}}));
  EXPECT_TRUE(second->RtMaskPriorities.empty());
  first->Active = false;
  EXPECT_EQ(At(50).RtMasks, Masks{7});

  ASSERT_EQ(layer->RemoveAllChannels(), QV_S_OK);
  EXPECT_TRUE(At(50).RtMasks.empty());
  ASSERT_EQ(layer->AddChannel(first), QV_S_OK);  // it inherits no weights
  EXPECT_TRUE(At(50).RtMasks.empty());
}

TEST_F(NodeControls, MaskClipsRepeatAndShowNothingAheadOfThem) {
  const auto clips = Playing<CNodeMaskClipControl>(
      {Keyed<CNodeMaskControl>({{{0}, {1}}, {{200}, {2}}, {{500}, {3}}})}, {ClipAt(500, 0)});
  EXPECT_EQ(clips->ApplyControls(600), QV_E_INVALIDARG);
  Add(Uniting({clips}));
  clips->Repeat = ERepeatType::RT_WRAP;
  const std::pair<Time, Masks> cases[] = {{499, {}}, {699, {1}}, {1750, {2}}, {2100, {}}};
  for (const auto& [time, masks] : cases) EXPECT_EQ(At(time).RtMasks, masks) << time;
  clips->Clips[0].ClipID = 1;
  EXPECT_EQ(clips->ApplyControls(499), QV_S_FALSE);
}

// Takes minutes where the work grows with the product of two counts.
TEST_F(NodeControls, LongListsTakeNoTimeOutOfProportion) {
  constexpr size_t count = 50000;
  Masks masks(count);
  std::iota(masks.begin(), masks.end(), 0);
  const auto layer = Uniting({Keyed<CNodeMaskControl>({{{0}, masks}})});
  layer->ChannelList.resize(count, layer->ChannelList[0]);
  layer->ChannelWeights.resize(count - 1, layer->ChannelWeights[0]);
  Add(Playing<CDataClipControl>({layer}, std::vector(count, ClipAt(0, 0))));
  EXPECT_EQ(At(1).RtMasks, masks);
}

TEST(OtherTargets, AreLeftAlone) {
  const auto channels = TwoChannels<CNodeLayerChannelKeyControl>();
  const auto map = TwoMapChannels<CNodeLayerMapControl>();
  channels->DataMap = LayerMap();
  map->Entries = LayerMap()->Entries;
  const CPointer<CControl> controls[] = {channels,
                                         map,
                                         Keyed<CNodeLayerControl>({{{0}, 1, {1}}}),
                                         MakeObject<CNodeAttributeControl>(),
                                         MakeObject<CNodeSelControl>(),
                                         MakeObject<CNodeLayerClipControl>(),
                                         MakeObject<CNodeSelDataClipControl>(),
                                         Uniting({})};
  const auto effect = MakeObject<CPostEffect>();
  for (const CPointer<CControl>& control : controls) ASSERT_EQ(effect->AddControl(control), QV_S_OK);
  EXPECT_EQ(effect->ApplyControls(0), QV_S_OK);
}

TEST_F(NodeControls, EvaluateTheSameAfterALoadAndAClone) {
  const auto sel = Keyed<CNodeSelControl>({{{0}, 1}, {{400}, 2}, {{1000}, 3}});
  sel->Mask = 3;
  Add(Playing<CNodeSelDataClipControl>({sel}, {ClipAt(0, 0), ClipAt(2000, 0)}));
  const auto selector = Add(MakeObject<CDataSelectorControl>());  // the later key wins
  ASSERT_EQ(selector->AddChannel(Keyed<CNodeLayerControl>({{{0}, 10, {}}, {{2000}, 30, {}}})), QV_S_OK);
  ASSERT_EQ(selector->AddChannel(Keyed<CNodeLayerControl>({{{1000}, 20, {}}})), QV_S_OK);
  const auto channelClips = Add(MakeObject<CNodeLayerChannelClipControl>());
  channelClips->DataMap = LayerMap();
  ASSERT_EQ(channelClips->AddSource(TwoChannels<CNodeLayerChannelKeyControl>(), true), QV_S_OK);
  channelClips->Clips = {ClipAt(0, 0), ClipAt(2000, 0)};
  Add(TwoMapChannels<CNodeLayerMapControl>())->Entries[Pairs({{3, 1}, {7, 2}})] = {8};
  const auto mask = Keyed<CNodeMaskControl>({{{0}, {1, 2}}, {{1000}, {3}}});
  Add(Uniting({mask, Playing<CNodeMaskClipControl>({mask}, {ClipAt(2000, 0)})}));
  Add(Keyed<CNodeAttributeControl>({{{{0}}, 0}, {{{4000}}, 1}}));

  RegisterCoreClasses();
  RegisterClass<CSelNode>();
  RegisterDataControlClasses();
  RegisterNodeControlClasses();
  using State = std::tuple<int32_t, Time, uint32_t, Layers, Masks, float>;
  const std::pair<Time, State> cases[] = {
      {250, {1, 0, 10, {8}, {1, 2}, 0.0625f}},
      {1500, {3, 1000, 20, {1}, {3}, 0.375f}},
      {2500, {2, 2400, 30, {4, 2, 0}, {3, 1, 2}, 0.625f}},
  };
  for (const CPointer<CSelNode>& shown : {SaveAndLoad(node.Get()), CloneOf(*node), node}) {
    ASSERT_TRUE(shown);
    for (const auto& [time, state] : cases) {
      ASSERT_EQ(shown->ApplyControls(time), QV_S_OK);
      EXPECT_EQ(State(shown->SelNodeNo.value, shown->SelTime.value, shown->RtLayer.value,
                      shown->RelativeLayer, shown->RtMasks, shown->OpacityFactor.value),
                state);
      EXPECT_TRUE(shown->GetChild(static_cast<size_t>(std::get<0>(state)))->Active);
    }
  }
}

using State = std::tuple<int32_t, Time, float, Layers, Masks>;
State StateAt(CSelNode& node, Time time) {
  EXPECT_EQ(node.ApplyControls(time), QV_S_OK);
  return {node.SelNodeNo.value, node.SelTime.value, node.OpacityFactor.value, node.RelativeLayer,
          node.RtMasks};
}

class NodeTimelines : public NodeControls {
 protected:
  NodeTimelines() {
    RegisterCoreClasses();
    RegisterClass<CSelNode>();
    RegisterDataControlClasses();
    RegisterNodeControlClasses();
    node->RelativeLayer = {6};
  }

  void ExpectAsLoaded(const std::vector<Time>& times, bool onlyRewound) {
    const Bytes file = SaveRoot(node);
    const auto played = LoadRoot<CSelNode>(file);
    for (const Time time : times) {
      const State loaded = StateAt(*LoadRoot<CSelNode>(file), time);
      for (const Time before : times) {
        if (onlyRewound && before <= time) continue;
        StateAt(*played, before);
        EXPECT_EQ(StateAt(*played, time), loaded) << time << " after " << before;
      }
    }
  }
};

TEST_F(NodeTimelines, DependOnTheTimeAndNotOnWhatWasShownBefore) {
  const auto layers = Keyed<CNodeLayerControl>({{{0}, 0, {}}, {{200}, 0, {1, 2}}, {{400}, 0, {}}});
  const auto angles = Playing<CNodeLayerChannelClipControl>(
      {TwoChannels<CNodeLayerChannelKeyControl>(), TwoChannels<CNodeLayerChannelKeyControl>()},
      {ClipAt(0, 0), ClipAt(500, 1)});
  angles->GetChannel(1)->Channels[0][0].AngleID = 5;
  for (CNodeLayerChannelKeyControl* channel : angles->ChannelList) channel->DataMap = LayerMap();
  const auto map = TwoMapChannels<CNodeLayerMapControl>();
  map->Entries[Pairs({{3, 1}, {7, 2}})] = {8};
  const auto sel = Keyed<CNodeSelControl>({{{0}, 1}, {{300}, -1}, {{600}, 2}});
  sel->Mask = 1;
  const auto idle = Keyed<CNodeSelControl>({{{0}, 1}});
  idle->Active = false;
  const auto masks = Playing<CNodeMaskClipControl>({Keyed<CNodeMaskControl>({{{0}, {1}}, {{300}, {2}}})},
                                                   {ClipAt(200, 0), ClipAt(900, 1)});

  const CPointer<CDataControl> controls[] = {
      layers, angles, map, sel, Playing<CNodeSelDataClipControl>({idle}, {ClipAt(100, 0)}), Uniting({masks})};
  for (const CPointer<CDataControl>& control : controls) {
    SCOPED_TRACE(control->StoredName());
    node->Controls = nullptr;
    ASSERT_EQ(node->AddControl(control), QV_S_OK);
    ExpectAsLoaded({0, 150, 350, 550, 650, 850, 950, 1250}, false);
  }
}

// One clip leaves what it has set to the next one, but not to those before it.
TEST_F(NodeTimelines, GoBackToWhereALaterClipHasNotPlayedYet) {
  const auto fade = Keyed<CNodeAttributeControl>({{{{0}}, 0.5f}});
  const auto sel = Keyed<CNodeSelControl>({{{0}, 2}});
  sel->Mask = 3;
  const auto masks = Uniting({Keyed<CNodeMaskControl>({{{0}, {3}}})});
  masks->Keys.resize(1);  // else it counts as empty
  Add(Playing<CDataClipControl, CDataControl>(
      {Keyed<CNodePatchControl>({{{0}, {}}}), Keyed<CNodeLayerControl>({{{0}, 0, {1}}}), fade, sel, masks},
      {ClipAt(0, 0), ClipAt(100, 1), ClipAt(200, 2), ClipAt(300, 3), ClipAt(400, 4), ClipAt(500, 0)}));
  ExpectAsLoaded({0, 100, 200, 300, 400, 500}, true);
  for (Time time = 0; time < 500; time += 100) At(time);
  EXPECT_EQ(StateAt(*node, 500), State(2, 0, 0.5f, {1}, {3}));

  node->SelNodeNo = 1;
  EXPECT_EQ(At(0).SelNodeNo.value, 1) << "it has been set since";
}

TEST_F(NodeTimelines, KeepTheFiguresOwnLayersWhileOthersAreShown) {
  const auto showAt = [this](Time time) {
    EXPECT_EQ(EvaluateScene(*node, time), QV_S_OK);
    return node->RelativeLayer;
  };
  const auto saved = [this] { return LoadRoot<CSelNode>(SaveRoot(node))->RelativeLayer; };
  Add(Keyed<CNodeLayerControl>({{{100}, 0, {1, 2}}}));
  EXPECT_EQ(showAt(100), (Layers{1, 2}));
  EXPECT_EQ(saved(), Layers{6});
  EXPECT_EQ(node->RelativeLayer, (Layers{1, 2}));

  Add(Keyed<CNodeSelControl>({{{0}, 1}}));
  EXPECT_EQ(showAt(100), (Layers{1, 2}));
  EXPECT_EQ(saved(), Layers{6}) << "another control has been added";
  node->Controls = nullptr;
  EXPECT_EQ(showAt(100), Layers{6}) << "all controls are gone";
}

TEST(PostEffectControl, AnimatesTheVariablesThatHaveKeys) {
  const auto control = MakeObject<CPostEffectControl>();
  control->Rows = {{}, {{{{{0}}, {0, 0, 0, 0}}, {{{1000}}, {1, 2, 3, 4}}}}};
  control->Frequency = 2;
  EXPECT_EQ(control->ApplyControls(0), QV_E_INVALIDARG);
  const auto effect = MakeObject<CPostEffect>();
  ASSERT_EQ(effect->AddControl(control), QV_S_OK);
  effect->Variables.resize(3, {6, {9, 9, 9, 9}});
  EXPECT_EQ(effect->ApplyControls(0), QV_E_BADFORMAT);
  CVector4 value;
  EXPECT_EQ(control->EvaluateRow(0, 2, value), QV_E_OUTOFRANGE);

  effect->Variables.pop_back();
  effect->Modified = false;
  const std::pair<Time, CVector4> cases[] = {{500, {0.5f, 1, 1.5f, 2}}, {2000, {1, 2, 3, 4}}, {-1, {}}};
  for (const auto& [time, data] : cases) {
    EXPECT_EQ(effect->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(effect->Variables[1].Data, data) << time;
  }
  EXPECT_EQ(effect->Variables[0].Data, (CVector4{9, 9, 9, 9}));
  EXPECT_FALSE(effect->Modified);
  control->Rows[1].Keys[1].TransitionType = TT_STEP;
  EXPECT_EQ(control->EvaluateRow(999, 1, value), QV_S_OK);
  EXPECT_EQ(value, CVector4{});
  EXPECT_EQ(control->GetEndTime(), 1000);
}

// --- Stored forms ---

constexpr uint64_t NO_LINK = 0;

ByteWriter Level(int major, int minor) {
  return ByteWriter() << major << minor;
}
Bytes HeldKey(int time, int minor = 0) {
  return (Level(1, 0) << time << 1 << minor).bytes;
}
Bytes EasedKey(int time) {
  return (Level(1, 0) << time << 1 << 0 << TT_EASE_IN << 25.f << 1 << 0).bytes;
}
template <typename T>
CPointer<T> LoadLevels(const ByteWriter& levels) {
  return LoadControl<T>(Pack(DataLevels(), levels.bytes));
}

TEST(StoredNodeControls, MapsAreSortedAndKeepTheFirstOfTwoEntries) {
  const Bytes late = (ByteWriter() << 2 << 7 << 2 << 3 << 1 << 1 << -4).bytes;
  const Bytes same = (ByteWriter() << 2 << 3 << 1 << 7 << 2 << 1 << 5).bytes;
  const Bytes early = (ByteWriter() << 0 << 0).bytes;
  const auto map = LoadControl<CLayerDataMap>((Level(1, 0) << 3 << late << same << early).bytes);
  ASSERT_TRUE(map);
  EXPECT_TRUE(SavesAs(map, (Level(1, 0) << 2 << early << late).bytes));
  EXPECT_FALSE(LoadControl<CLayerDataMap>((Level(1, 0) << 2 << late << 0 << 1).bytes));

  const auto patches = LoadControl<CPatchDataMap>((Level(1, 0) << 1 << 1 << 3 << 1 << 1 << 5 << 6).bytes);
  ASSERT_TRUE(patches);
  EXPECT_EQ(patches->Entries[Pairs({{3, 1}})], (std::vector<PatchPair>{{5, 6}}));
}

TEST(StoredNodeControls, PresentLayouts) {
  const ByteWriter channels = Level(1, 0) << 2 << 0 << 1 << HeldKey(40) << 7 << 2 << 1 << 0 << NO_LINK;
  const Bytes clips = (Level(1, 1) << 1 << NO_LINK << 1 << StoredClip(40, 0) << 1 << true).bytes;
  const auto layerClips = LoadAndCompare<CNodeLayerChannelClipControl>(ByteWriter(channels) << clips);
  ASSERT_TRUE(layerClips);
  EXPECT_EQ(layerClips->Channels.at(1).at(0).SpriteID, 7u);
  EXPECT_TRUE(LoadAndCompare<CNodePatchChannelClipControl>(ByteWriter(channels) << clips));

  const ByteWriter mapBase = Level(1, 0) << 1 << HeldKey(40) << 7 << 2 << 1 << 0 << 1 << NO_LINK;
  EXPECT_TRUE(LoadAndCompare<CNodeLayerMapControl>(ByteWriter(mapBase) << 1 << 0 << 1 << 0 << 1 << -4));
  EXPECT_TRUE(
      LoadAndCompare<CNodePatchObjMapControl>(ByteWriter(mapBase) << 1 << 0 << 1 << 0 << 1 << 5 << 6));

  EXPECT_TRUE(LoadAndCompare<CNodePatchControl>(Level(1, 0) << 1 << HeldKey(40) << 1 << 5 << 6));
  EXPECT_TRUE(LoadAndCompare<CNodeLayerControl>(Level(1, 1) << 1 << HeldKey(40, 1) << 7 << 2 << -1 << 1));
  EXPECT_TRUE(LoadAndCompare<CNodeAttributeControl>(Level(1, 1) << 1 << EasedKey(40) << 0.5f));
  EXPECT_TRUE(LoadAndCompare<CNodeSelControl>(Level(1, 2) << 1 << HeldKey(40) << -2 << 15));
  EXPECT_TRUE(LoadAndCompare<CNodeSelDataClipControl>(Level(2, 2) << 0 << 0 << 0 << 1 << 0));
  EXPECT_TRUE(
      LoadAndCompare<CPostEffectControl>(Level(1, 1) << 2 << 0 << 1 << EasedKey(40) << CVector4{1, 2, 3, 4}));

  const ByteWriter masks = Level(1, 1) << 1 << HeldKey(40, 1) << 2 << 3 << 5;
  EXPECT_TRUE(LoadAndCompare<CNodeMaskClipControl>(ByteWriter(masks) << clips));
  EXPECT_TRUE(LoadAndCompare<CNodeMaskLayerControl>(ByteWriter(masks) << 1 << 0 << 2 << NO_LINK << NO_LINK
                                                                      << 1 << 1 << EasedKey(40) << 0.5f));
}

// An old layout, and the present one that it is saved in.
template <typename T>
bool Converts(const ByteWriter& old, const ByteWriter& present) {
  const CPointer<T> control = LoadLevels<T>(old);
  return control && SavesAs(control, present.bytes);
}

TEST(StoredNodeControls, OldLayouts) {
  const ByteWriter layers = Level(1, 1) << 2 << HeldKey(-1, 1) << 4 << 0 << HeldKey(100, 1) << 7 << 0;
  EXPECT_TRUE(Converts<CNodeLayerControl>(Level(1, 0) << 2 << -0.5f << 99.5f << 2 << 4 << 7, layers));
  EXPECT_TRUE(Converts<CNodeLayerControl>(Level(1, 1) << 2 << HeldKey(-1) << 4 << HeldKey(100) << 7, layers));

  const ByteWriter sels = Level(1, 2) << 1 << HeldKey(100) << -2 << UINT32_MAX;
  EXPECT_TRUE(Converts<CNodeSelControl>(Level(1, 0) << 1 << 99.5f << 1 << -2, sels));
  EXPECT_TRUE(Converts<CNodeSelControl>(Level(1, 1) << 1 << HeldKey(100) << -2, sels));

  EXPECT_TRUE(Converts<CNodeAttributeControl>(Level(1, 0) << 2 << 0.4f << 99.5f << 2 << 0.25f << 0.5f << 2
                                                          << 0.f << 1.f << 2 << TT_EASE_IN << TT_EASE_IN,
                                              Level(1, 1)
                                                  << 2 << HeldKey(0) << TT_STEP << 50.f << 1 << 0 << 0.25f
                                                  << HeldKey(100) << TT_EASE_IN << 50.f << 1 << 0 << 0.5f));
  EXPECT_TRUE(
      Converts<CPostEffectControl>(Level(1, 0) << 1 << 1 << 40 << TT_EASE_IN << 25.f << CVector4{1, 2, 3, 4},
                                   Level(1, 1) << 1 << 1 << EasedKey(40) << CVector4{1, 2, 3, 4}));

  const Bytes sources = (ByteWriter() << 2 << NO_LINK << NO_LINK << 1 << StoredClip(40, 1)).bytes;
  const ByteWriter clips = Level(1, 1) << sources << 2 << false << false;
  EXPECT_TRUE(Converts<CNodeMaskClipControl>(
      Level(1, 1) << 1 << HeldKey(40) << 2 << 10 << 3 << 11 << 4 << 1 << 0 << sources,
      Level(1, 1) << 1 << HeldKey(40, 1) << 2 << 3 << 4 << clips.bytes));
  const ByteWriter oldChannelClips = Level(1, 0) << 0 << 1 << 0 << NO_LINK << 1 << 0 << sources;
  EXPECT_TRUE(Converts<CNodeLayerChannelClipControl>(oldChannelClips, clips));
  EXPECT_TRUE(Converts<CNodePatchChannelClipControl>(oldChannelClips, clips));
}

TEST(StoredNodeControls, RefuseShortListsAndNewerKeys) {
  EXPECT_FALSE(LoadLevels<CNodeLayerControl>(Level(1, 0) << 2 << 0.f << 1.f << 1 << 4));
  EXPECT_FALSE(LoadLevels<CNodeSelControl>(Level(1, 0) << 1 << 0.f << 0));
  EXPECT_FALSE(LoadLevels<CNodeAttributeControl>(Level(1, 0) << 1 << 0.f << 1 << 1.f << 0 << 1 << 0));
  EXPECT_FALSE(LoadLevels<CNodeMaskControl>(Level(1, 1) << 1 << HeldKey(0, 2) << 0));
  EXPECT_FALSE(LoadLevels<CNodeChannelKeyBaseControl>(Level(1, 0) << INT32_MAX << 0));
}

TEST(NodeControlWork, AFileCannotHaveLongListsWorkedThroughOverAndOver) {
  RegisterCoreClasses();
  RegisterNodeControlClasses();
  const Layers layers(10'000);
  const auto mask = MakeObject<CNodeMaskControl>();
  mask->Keys.emplace_back().Masks.resize(layers.size());
  const auto layer = MakeObject<CNodeLayerControl>();
  layer->Keys.emplace_back().RelativeLayer = layers;
  const auto map = MakeObject<CNodeLayerMapControl>();
  map->Entries[{}] = layers;
  const auto mapped = MakeObject<CNodeLayerChannelKeyControl>();
  mapped->DataMap = MakeObject<CLayerDataMap>();
  mapped->DataMap->Entries = map->Entries;
  const auto channels = MakeObject<CNodePatchChannelKeyControl>();
  channels->Channels.resize(1000);
  const auto hollow = MakeObject<CNodeMapBaseControl>();
  hollow->ChannelList.resize(2000);
  const auto clips = MakeObject<CNodePatchClipControl>();
  clips->Clips.resize(1000);
  const auto effect = MakeObject<CPostEffectControl>();
  effect->Rows.resize(1000);

  EXPECT_TRUE(LoadsRepeated<CNodeSelControl>(MakeObject<CNodeMaskControl>(), 16));
  const CPointer<CControl> controls[] = {mask, layer, map, mapped, channels, hollow, clips, effect};
  for (const CPointer<CControl>& control : controls) {
    EXPECT_TRUE(LoadsRepeated<CNodeSelControl>(control, 5)) << control->GetClassInfo().name;
    EXPECT_FALSE(LoadsRepeated<CNodeSelControl>(control, 16)) << control->GetClassInfo().name;
  }
}

}  // namespace
}  // namespace QV
