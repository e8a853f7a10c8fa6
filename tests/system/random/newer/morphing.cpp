/*
 * Gives a mesh a morpher with two targets and random controls for their weights. AddMorpher builds
 * the targets, then adds weight controls to the morpher, not to the mesh, and last the morpher to
 * the mesh. The number two has to agree in the targets, the morpher's Weights and the tracks of
 * each key control.
 */
#include "engine/controls/morph/morph_weight_controls.h"
#include "engine/controls/morph/morpher_control.h"
#include "tests/system/random/random_scenes.h"

namespace QV::Testing {
namespace {

CPointer<CMorphWeightBaseControl> MakeWeights(Dice& dice, int levels) {
  const auto channel = [&dice, levels] { return MakeWeights(dice, levels - 1); };
  // Half of the rolls above level 0 give plain keys, and level 0 always does, without a roll.
  switch (levels ? dice.Below(4) : 3) {
    case 0:
      return dice.Clips<CMorphWeightClipControl>(channel);
    case 1:
      return dice.Channels<CMorphWeightLayerControl>(channel);
    default:
      break;
  }
  const auto control = dice.Control<CMorphWeightKeyControl>();
  for (auto& track : control->WeightKeys = decltype(control->WeightKeys)(2))
    dice.Fill(track, [&](auto& key) { key.Weight = dice.Share(); });
  return control;
}

}  // namespace

void AddMorpher(CTriMesh& mesh, Dice& dice) {
  // The mesh must have its geometry by now, with at least two corners, as target i writes a delta
  // for corner i.
  const auto corners = static_cast<uint32_t>(mesh.GetMeshData(0)->XYZ.size());
  const auto morpher = dice.Control<CMorpherControl>();
  for (uint32_t i = 0; i < 2; ++i) {
    auto& target = Sample::Append<CMorphData>(morpher->ChannelMorphData);
    target.VertexQuantity = corners;
    Sample::Check(target.DeltaVertices.Set(corners));
    target.DeltaVertices.data()[i] = dice.Vector();
    Sample::Check(target.CompactDeltas());
  }
  Sample::Check(morpher->Weights.Set(2));
  for (uint32_t count = dice.Below(2) + 1; count; --count)
    Sample::Check(morpher->AddControl(MakeWeights(dice, 2)));
  Sample::Check(mesh.AddControl(morpher));
}

}  // namespace QV::Testing
