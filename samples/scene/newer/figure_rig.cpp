/*
 * Puts deforming lattices, angle-driven maps and masks on the sprites that AddFigure made, which
 * must therefore be in the scene already. The lips and the sleeve each get a lattice of their own,
 * with weights that tie their points to its four corners. The figure's selector reads its layers
 * and patches from separate map objects, while the arm's controls hold their entries themselves.
 * Both are driven by keys that switch between the same two angles.
 */
#include "engine/controls/deform/ffd_control.h"
#include "engine/controls/deform/ffd_data.h"
#include "engine/controls/deform/ffd_data_clip_control.h"
#include "engine/controls/deform/ffd_data_control.h"
#include "engine/controls/deform/ffd_data_layer_control.h"
#include "engine/controls/node/combination_map.h"
#include "engine/controls/node/node_channel_clip_controls.h"
#include "engine/controls/node/node_channel_key_controls.h"
#include "engine/controls/node/node_clip_controls.h"
#include "engine/controls/node/node_map_controls.h"
#include "engine/controls/node/node_mask_controls.h"
#include "engine/controls/node/node_patch_control.h"
#include "engine/controls/node/node_sel_control.h"
#include "engine/geometry/group_tri_mesh.h"
#include "engine/scene/nodes/sel_node.h"
#include "engine/scene/shapes/shape_instance.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

// The maps and the keys both use these constants, so an angle set by a key has an entry in the
// map.
constexpr SpriteAngle FRONT{1, 0}, SIDE{1, 90};

// The unit square, whose upper side leans over.
CFFDData& AddLattice(CTamor& owner) {
  auto& lattice = AddControl<CFFDData>(owner);
  lattice.Bounding.SetFromMinMax({}, {1, 0, 1});
  // The corners go lower left, lower right, upper left, upper right. Bend computes its weights in
  // this order, so the two must change together.
  lattice.StoredPoints = {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {1, 0, 1}};
  auto& layers = AddControl<CFFDDataLayerControl>(lattice);
  auto& lean = AddClip<CFFDDataControl>(AddChannel<CFFDDataClipControl>(layers), 0);
  AddKey(lean.ControlKeys, 0).Points = lattice.StoredPoints;
  // Only the upper corners move, both by 0.5 along x.
  AddKey(lean.ControlKeys, END).Points = {{0, 0, 0}, {1, 0, 0}, {0.5f, 0, 1}, {1.5f, 0, 1}};
  AddKey(layers.ChannelWeights[0], 0);
  return lattice;
}

template <typename Control>
void Bend(CTamor& target, std::initializer_list<CVector2> points) {
  CFFDData& lattice = AddLattice(target);
  auto& control = AddControl<Control>(target);
  control.FFDData = &lattice;
  // Weights of the four corners for a point in the unit square, which add up to 1: {0.5, 0.25}
  // gives 0.375, 0.375, 0.125 and 0.125. One set is added per point, so the points must come in
  // the order of the target's own.
  for (const auto& [u, v] : points)
    control.VertexWeight.AddVertex({(1 - u) * (1 - v), u * (1 - v), (1 - u) * v, u * v});
}

template <typename Key>
void TurnSideways(std::vector<Key>& keys) {
  // Writes only the angle part of the key, so the time set by AddKey remains.
  static_cast<SpriteAngle&>(AddKey(keys, 0)) = FRONT;
  static_cast<SpriteAngle&>(AddKey(keys, MIDDLE)) = SIDE;
}

template <typename Value>
CombinationMap<Value> ByAngle(Value front, Value side) {
  return {{ChannelCombination({FRONT}), {front}}, {ChannelCombination({SIDE}), {side}}};
}

// The figure's layers and patches follow its angle by maps that controls can share.
void MapByChannels(CSelNode& poses) {
  auto& layers = AddControl<CNodeLayerChannelClipControl>(poses);
  Put<CLayerDataMap>(layers.DataMap).Entries = ByAngle(1, -1);
  TurnSideways(AddClip<CNodeLayerChannelKeyControl>(layers, 0).Channels.emplace_back());
  auto& patches = AddControl<CNodePatchChannelClipControl>(poses);
  // The type is spelled out because it cannot be deduced from braces.
  Put<CPatchDataMap>(patches.DataMap).Entries = ByAngle<PatchPair>({0, 1}, {1, 1});
  TurnSideways(AddClip<CNodePatchChannelKeyControl>(patches, 0).Channels.emplace_back());
  TurnSideways(AddControl<CNodeChannelKeyBaseControl>(poses).Channels.emplace_back());
}

// The arm's by maps of their own.
void MapByControls(CSelNode& poses) {
  auto& layers = AddControl<CNodeLayerMapControl>(poses);
  layers.Entries = ByAngle(2, -2);
  TurnSideways(AddChannel<CNodeMapKeyControl>(layers).Keys);
  auto& patches = AddControl<CNodePatchObjMapControl>(poses);
  patches.Entries = ByAngle<PatchPair>({0, 1}, {1, 1});
  TurnSideways(AddChannel<CNodeMapKeyControl>(patches).Keys);
  TurnSideways(AddChannel<CNodeMapKeyControl>(AddControl<CNodeMapBaseControl>(poses)).Keys);
}

void AddMasks(CSelNode& poses) {
  auto& layers = AddControl<CNodeMaskLayerControl>(poses);
  auto& masks = AddClip<CNodeMaskControl>(AddChannel<CNodeMaskClipControl>(layers), 0);
  // A key without masks, so that the mask starts only at MIDDLE; the patches below begin with an
  // empty key likewise.
  AddKey(masks.Keys, 0);
  AddKey(masks.Keys, MIDDLE).Masks = {1};
  AddKey(layers.ChannelWeights[0], 0);

  auto& patches = AddClip<CNodePatchControl>(AddControl<CNodePatchClipControl>(poses), 0);
  AddKey(patches.Keys, 0);
  AddKey(patches.Keys, MIDDLE).Pairs = {{0, 1}};
}

}  // namespace

void AddFigureRig(CNode& scene) {
  // Five points for the lips: the start of the edge, then the control and end point of each of its
  // two curves, at their undeformed places. The sleeve has four vertices, row by row.
  Bend<CShapeFFDControl>(Find<CShapeInstance>(scene, u"Lips"),
                         {{0, 0.5f}, {0.5f, 1}, {1, 0.5f}, {0.5f, 0.25f}, {0, 0.5f}});
  Bend<CFFDControl>(Find<CGroupTriMesh>(scene, u"Sleeve"), {{0, 0}, {1, 0}, {0, 1}, {1, 1}});
  // ChangePoses gave this control no name, so it is found by its class alone.
  static_cast<CNodeSelControl*>(scene.FindByName({.Class = &CNodeSelControl::Info}))->Mask = UINT32_MAX;
  MapByChannels(Find<CSelNode>(scene, u"Figure poses"));
  MapByControls(Find<CSelNode>(scene, u"Arm poses"));
  AddMasks(Find<CSelNode>(scene, u"Arm poses"));
}

}  // namespace QV::Sample
