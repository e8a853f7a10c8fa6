#include "engine/controls/node/node_channel_key_controls.h"

#include <utility>

#include "engine/controls/keys.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/nodes/sel_node.h"

namespace QV {

void CNodeChannelKeyBaseControl::TransferFields(Record& record) {
  TransferTracks(record, Channels);
  if (record.Reading()) LastIndex.resize(Channels.size());
}

void CNodeChannelKeyBaseControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  parts.Values(Channels);
  parts.Values(LastIndex);
  parts.Work(Channels.size());
}

void CNodeChannelKeyBaseControl::DescribeFields(CMemberVisitor& visitor) {
  LastIndex.resize(Channels.size());
  for (uint32_t channel = 0; channel < Channels.size(); ++channel) {
    visitor.OpenElement(channel);
    visitor.Member(u"LastIndex", &LastIndex[channel]);
    DescribeKeys(visitor, Channels[channel]);
    visitor.Close();
  }
}

Result CNodeChannelKeyBaseControl::ApplyControls(Time time) {
  Result result = ApplySubControls(time);
  SpriteAngle value;
  for (size_t channel = 0; result == QV_S_OK && channel < Channels.size(); ++channel)
    result = GetChannelValue(channel, time, value);
  return result;
}

Time CNodeChannelKeyBaseControl::GetEndTime() const {
  return GetLatestTrackTime(Channels);
}

Result CNodeChannelKeyBaseControl::GetChannelValue(size_t channel, Time time, SpriteAngle& value) {
  if (channel >= Channels.size()) return QV_E_OUTOFRANGE;
  LastIndex.resize(Channels.size());
  const CDataKey* key = FindKeyInForce(ScaleTime(time), Channels[channel], LastIndex[channel]);
  if (!key) return QV_S_FALSE;
  value = *key;
  return QV_S_OK;
}

ChannelCombination CNodeChannelKeyBaseControl::GetCombination() const {
  std::vector<SpriteAngle> pairs(Channels.size());
  for (size_t channel = 0; channel < pairs.size(); ++channel)
    pairs[channel] = Channels[channel][LastIndex[channel]];
  return ChannelCombination(std::move(pairs));
}

Result ShowMappedLayers(const CombinationLayerMap& map, const ChannelCombination& combination,
                        std::vector<int32_t>& layers, const CControl& control) {
  const Result result = FindMapped(map, combination, layers);
  if (auto* node = control.GetTargetAs<CSelNode>()) {
    if (result == QV_S_OK) node->OwnRelativeLayer.Replace(node->RelativeLayer, layers);
    else node->OwnRelativeLayer.Restore(node->RelativeLayer);
  }
  return result;
}

void CNodeLayerChannelKeyControl::TransferFields(Record& record) {
  record.Link(DataMap);
}

Result CNodeLayerChannelKeyControl::ApplyControls(Time time) {
  if (const Result result = CNodeChannelKeyBaseControl::ApplyControls(time); result != QV_S_OK) return result;
  std::vector<int32_t> layers;
  return DataMap ? ShowMappedLayers(DataMap->Entries, GetCombination(), layers, *this) : QV_S_FALSE;
}

Result CNodeLayerChannelKeyControl::FindMappedLayers(const ChannelCombination& combination,
                                                     std::vector<int32_t>& layers) const {
  return DataMap ? FindMapped(DataMap->Entries, combination, layers) : QV_S_FALSE;
}

void CNodePatchChannelKeyControl::TransferFields(Record& record) {
  record.Link(DataMap);
}

Result CNodePatchChannelKeyControl::ApplyControls(Time time) {
  if (const Result result = CNodeChannelKeyBaseControl::ApplyControls(time); result != QV_S_OK) return result;
  return DataMap && DataMap->Entries.contains(GetCombination()) ? QV_S_OK : QV_S_FALSE;
}

Result CNodePatchChannelKeyControl::FindMappedPatches(const ChannelCombination& combination,
                                                      std::vector<PatchPair>& patches) const {
  return DataMap ? FindMapped(DataMap->Entries, combination, patches) : QV_S_FALSE;
}

}  // namespace QV
