#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/controls/clip.h"
#include "engine/controls/node/hold_control.h"
#include "engine/controls/weight_layer.h"
#include "engine/core/animation/stored_key.h"

namespace QV {

struct CNodeMaskKey : StoredKey<CNodeMaskKey, CTimeKey, "CNodeMaskControl", "CMaskObjKey", 1, 1> {
  std::vector<uint32_t> Masks;

  void Transfer(Record& record);
  void DescribeMembers(CMemberVisitor& visitor);
};

// Keys which masks apply to a selector node; Frequency doesn't count. It keeps the result for the mask layer
// that it stands in, which alone writes into the node.
class CNodeMaskControl
    : public Stored<CNodeMaskControl, CHoldControl<CNodeMaskKey>, "CNodeMaskControl", 1, 1> {
 public:
  using CMaskObjKey = CNodeMaskKey;

  Personal<std::vector<uint32_t>> RtMasks;
  Personal<std::vector<std::pair<int32_t, uint32_t>>> RtMaskPriorities;  // with the priority in front

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  bool IsDefinedAt(Time time) const override { return HasBegun(time); }
  int QueryLatestEvent(Time time, Activity& best) const override { return QueryLatestKey(time, best); }

 protected:
  void ClearMasks();
};

// Plays mask controls as clips and takes over their masks. Ahead of all clips it has none.
class CNodeMaskClipControl
    : public Stored<CNodeMaskClipControl, CClip<CNodeMaskControl>, "CNodeMaskClipControl", 1, 1> {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor&) override {}
  Result ApplyControls(Time time) override;

 protected:
  unsigned ChannelRules() const override { return CClip::ChannelRules() | Parts::Unresolved; }
};

using CNodeMaskWeightKey = CChannelWeightKey<"CNodeMaskLayerControl">;

// Gives the node the masks of all channels that have any weight key, whatever its value; each mask once.
class CNodeMaskLayerControl
    : public Stored<CNodeMaskLayerControl, CWeightLayer<CNodeMaskControl, CNodeMaskWeightKey>,
                    "CNodeMaskLayerControl", 1, 0> {
 public:
  using CWeightKey = CNodeMaskWeightKey;

  void TransferFields(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override;
};

}  // namespace QV
