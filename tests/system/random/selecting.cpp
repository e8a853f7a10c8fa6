/*
 * Builds a scene about choosing what a selector shows: which child, which layer, which masks and
 * how opaque. AddSelecting makes the selector with two meshes below it, then adds general
 * arrangements of controls through Animate and, on some rolls, the clip controls made for
 * selectors. Mapped layers and masks come last, and only where OLDER_REVISION is false.
 */
#include "engine/controls/media/boolean_control.h"
#include "engine/controls/node/node_attribute_control.h"
#include "engine/controls/node/node_channel_clip_controls.h"
#include "engine/controls/node/node_clip_controls.h"
#include "engine/controls/node/node_layer_control.h"
#include "engine/controls/node/node_map_controls.h"
#include "engine/controls/node/node_mask_controls.h"
#include "engine/controls/node/node_sel_control.h"
#include "engine/scene/nodes/sel_node.h"
#include "tests/system/random/random_scenes.h"

namespace QV::Testing {
namespace {

constexpr SpriteAngle ANGLES[] = {{1, 0}, {1, 90}, {1, 180}};  // the last one is in no map

// A key is itself a SpriteAngle with more to it. The cast assigns that part alone and keeps the
// time that Fill has set.
void FillAngles(auto& keys, Dice& dice) {
  dice.Fill(keys, [&](auto& key) { static_cast<SpriteAngle&>(key) = ANGLES[dice.Below(3)]; });
}

CombinationLayerMap MakeLayerMap() {
  return {{ChannelCombination({ANGLES[0]}), {1}}, {ChannelCombination({ANGLES[1]}), {-1, 2}}};
}

// Takes one of two routes to the same entries: a control that holds the map itself and reads
// angles from a channel, or clips whose map is an object of its own.
void AddMapped(CSelNode& selector, Dice& dice) {
  if (dice.OneIn(2)) {
    const auto map = dice.Control<CNodeLayerMapControl>();
    map->Entries = MakeLayerMap();
    const auto channel = dice.Control<CNodeMapKeyControl>();
    FillAngles(channel->Keys, dice);
    Sample::Check(map->AddChannel(channel));
    return Sample::Check(selector.AddControl(map));
  }
  const auto map = MakeObject<CLayerDataMap>();
  map->Entries = MakeLayerMap();
  const auto clips = dice.Clips<CNodeLayerChannelClipControl>([&] {
    const auto source = dice.Control<CNodeLayerChannelKeyControl>();
    FillAngles(source->Channels.emplace_back(), dice);
    return source;
  });
  clips->DataMap = map;
  // The sources were made inside Clips, before the map was linked, so each is given the same map
  // as the clip control here.
  for (const auto& source : clips->ChannelList) Sample::Check(source->SetDataMap(map));
  Sample::Check(selector.AddControl(clips));
}

void AddMasks(CSelNode& selector, Dice& dice) {
  const auto makeMasks = [&] {
    // Masks gets none to two copies of a single value from 0 to 2, for example {1, 1}; a count of
    // 0 leaves it empty.
    return dice.Keyed<CNodeMaskControl>(
        [&](CNodeMaskKey& key) { key.Masks.assign(dice.Below(3), dice.Below(3)); });
  };
  const auto makeChannel = [&]() -> CPointer<CNodeMaskControl> {
    if (dice.OneIn(2)) return dice.Clips<CNodeMaskClipControl>(makeMasks);
    return makeMasks();
  };
  Sample::Check(selector.AddControl(dice.Channels<CNodeMaskLayerControl>(makeChannel)));
}

}  // namespace

void AddSelecting(CNode& scene, Dice& dice) {
  dice.Animate(Sample::AddChild(scene, u"Flag"),
               [&] { return dice.Keyed<CBooleanControl>([&](auto& key) { key.Boolean = dice.OneIn(2); }); });
  auto& selector = Sample::AddChild<CSelNode>(scene, u"Selector");
  selector.Layer = dice.Below(3);
  for (const auto* name : {u"First", u"Second"})
    Sample::MakeSheet(Sample::AddChild<CTriMesh>(selector, name, dice.Vector()), 2, 2);

  const auto makeChoice = [&] {
    // Sel runs from -1 to 2 while the children are 0 and 1, so the keys also try an index on
    // either side of the valid ones.
    const auto control =
        dice.Keyed<CNodeSelControl>([&](auto& key) { key.Sel = static_cast<int32_t>(dice.Below(4)) - 1; });
    control->Mask = UINT32_MAX;
    return control;
  };
  const auto makeLayer = [&] {
    return dice.Keyed<CNodeLayerControl>([&](auto& key) {
      key.Layer = dice.Below(3);
      // Without any, a key has those that another control has left.
      if (!OLDER_REVISION) key.RelativeLayer.assign(dice.Below(2) + 1, dice.Below(3));
    });
  };
  // Animate calls the maker once for every control it needs, so the makers must return a new
  // control each time.
  dice.Animate(selector, makeChoice);
  dice.Animate(selector, makeLayer);
  dice.Animate(selector, [&] {
    return dice.Keyed<CNodeAttributeControl>([&](auto& key) { key.Opacity = dice.Share(); });
  });
  // These clips are added straight to the selector, beside whatever Animate has arranged for the
  // same values.
  if (dice.OneIn(2)) Sample::Check(selector.AddControl(dice.Clips<CNodeSelDataClipControl>(makeChoice)));
  if (dice.OneIn(2)) Sample::Check(selector.AddControl(dice.Clips<CNodeLayerClipControl>(makeLayer)));
  if (OLDER_REVISION) return;
  if (dice.OneIn(2)) AddMapped(selector, dice);
  if (dice.OneIn(2)) AddMasks(selector, dice);
}

}  // namespace QV::Testing
