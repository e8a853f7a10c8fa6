#pragma once

#include <vector>

#include "engine/controls/layer.h"
#include "engine/controls/node/combination_map.h"
#include "engine/controls/node/hold_control.h"
#include "engine/controls/node/node_channel_key_controls.h"

namespace QV {

struct CNodeMapKey : CNodeChannelKey {
  static constexpr ClassInfo Info = StoredKey<CNodeMapKey, CTimeKey, "CNodeMapKeyControl", "CDataKey">::Info;
};

// One channel of a map control, with a timing of its own: keys a sprite and an angle.
class CNodeMapKeyControl
    : public Stored<CNodeMapKeyControl, CHoldControl<CNodeMapKey>, "CNodeMapKeyControl", 1, 0> {
 public:
  using CDataKey = CNodeMapKey;

  Personal<SpriteAngle> CurrentValue;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
  Result ApplyControls(Time time) override;
};

// Has map key controls as its channels; its own keys are only stored. Evaluating answers whether there is
// anything to look up.
class CNodeMapBaseControl
    : public Stored<CNodeMapBaseControl, CLayer<CNodeMapKeyControl>, "CNodeMapBaseControl", 1, 0> {
 public:
  void TransferFields(Record& record) override;
  Result ApplyControls(Time) override { return Active && !ChannelList.empty() ? QV_S_OK : QV_S_FALSE; }

 protected:
  unsigned ChannelRules() const override { return CLayer::ChannelRules() | Parts::Unresolved; }
  // Evaluates the channels, up to one that has nothing to show.
  Result CombineChannels(Time time, ChannelCombination& combination);
};

// Gives a selector node the relative layers that the combination of its channels stands for.
class CNodeLayerMapControl
    : public Stored<CNodeLayerMapControl, CNodeMapBaseControl, "CNodeLayerMapControl", 1, 0> {
 public:
  CombinationLayerMap Entries;
  std::vector<int32_t> CurrentLayers;  // empty after a combination that is not mapped

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  Result ApplyControls(Time time) override;

  Result FindMappedLayers(const ChannelCombination& combination, std::vector<int32_t>& layers) const {
    return FindMapped(Entries, combination, layers);
  }
};

// Keeps the patches that the combination of its channels stands for, and leaves the target as it is.
class CNodePatchObjMapControl
    : public Stored<CNodePatchObjMapControl, CNodeMapBaseControl, "CNodePatchObjMapControl", 1, 0> {
 public:
  CombinationPatchMap Entries;
  std::vector<PatchPair> CurrentPatchPairs;  // empty after a combination that is not mapped

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  Result ApplyControls(Time time) override;

  Result FindMappedPatches(const ChannelCombination& combination, std::vector<PatchPair>& patches) const {
    return FindMapped(Entries, combination, patches);
  }
};

}  // namespace QV
