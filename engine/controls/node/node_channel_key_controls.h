#pragma once

#include <cstdint>
#include <vector>

#include "engine/controls/node/combination_map.h"
#include "engine/controls/weight_layer.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/animation/stored_key.h"
#include "engine/core/parts.h"

namespace QV {

struct CNodeChannelKey : StoredKey<CNodeChannelKey, CTimeKey, "CNodeChannelKeyBaseControl", "CDataKey">,
                         SpriteAngle {
  static void ForEachField(auto visit) {
    visit(u"SpriteID", &CNodeChannelKey::SpriteID);
    visit(u"AngleID", &CNodeChannelKey::AngleID);
  }
};

// Keys a sprite and an angle in each of several channels. Evaluating finds the keys in force, and answers
// QV_S_FALSE where a channel has none.
class CNodeChannelKeyBaseControl
    : public Stored<CNodeChannelKeyBaseControl, CDataControl, "CNodeChannelKeyBaseControl", 1, 0> {
 public:
  using CDataKey = CNodeChannelKey;

  KeyTracks<CDataKey> Channels;     // a clone has them, a plain copy doesn't
  std::vector<uint32_t> LastIndex;  // of the key that was found last in each

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Result ApplyData() override { return QV_S_FALSE; }
  Time GetEndTime() const override;

  size_t GetChannelCount() const { return Channels.size(); }
  Result GetChannelValue(size_t channel, Time time, SpriteAngle& value);

 protected:
  ChannelCombination GetCombination() const;  // after an evaluation that answered QV_S_OK
};

// The same with a map that says what the combination of the channels stands for.
template <typename Map>
class CMappedChannels : public CNodeChannelKeyBaseControl {
 public:
  CPointer<Map> DataMap;

  void ForEachPart(Parts& parts) override {
    CNodeChannelKeyBaseControl::ForEachPart(parts);
    parts.Own(DataMap, Parts::SharedByCopy | Parts::Evaluated | Parts::Unresolved);
  }

  Result SetDataMap(Map* map) { return map == DataMap ? QV_S_OK : SetPart(DataMap, map); }
};

// Looks the relative layers of a control's node up: its own for a combination that the map lacks.
Result ShowMappedLayers(const CombinationLayerMap& map, const ChannelCombination& combination,
                        std::vector<int32_t>& layers, const CControl& control);

// Gives a selector node the relative layers that the combination stands for.
class CNodeLayerChannelKeyControl : public Stored<CNodeLayerChannelKeyControl, CMappedChannels<CLayerDataMap>,
                                                  "CNodeLayerChannelKeyControl", 1, 0> {
 public:
  void TransferFields(Record& record) override;
  Result ApplyControls(Time time) override;

  Result FindMappedLayers(const ChannelCombination& combination, std::vector<int32_t>& layers) const;
};

// Answers whether the combination stands for any patches, and leaves the target as it is.
class CNodePatchChannelKeyControl : public Stored<CNodePatchChannelKeyControl, CMappedChannels<CPatchDataMap>,
                                                  "CNodePatchChannelKeyControl", 1, 0> {
 public:
  void TransferFields(Record& record) override;
  Result ApplyControls(Time time) override;

  Result FindMappedPatches(const ChannelCombination& combination, std::vector<PatchPair>& patches) const;
};

}  // namespace QV
