#include "engine/controls/node/node_map_controls.h"

#include <ranges>
#include <utility>

#include "engine/controls/work.h"
#include "engine/core/record.h"
#include "engine/scene/nodes/sel_node.h"

namespace QV {

void CNodeMapKeyControl::TransferFields(Record& record) {
  record.Keys(Keys);
}

void CNodeMapKeyControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"CNodeMapKeyControl Member", u"LastIndex", LastIndex, Keys);
  CDataControl::DescribeMembers(visitor);
}

Result CNodeMapKeyControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  const CDataKey* key = FollowKey(ScaleTime(time));
  if (!key) return QV_S_FALSE;
  CurrentValue = *key;
  return QV_S_OK;
}

void CNodeMapBaseControl::TransferFields(Record& record) {
  record.Links(ChannelList);
}

Result CNodeMapBaseControl::CombineChannels(Time time, ChannelCombination& combination) {
  if (const Result result = CNodeMapBaseControl::ApplyControls(time); result != QV_S_OK) return result;
  std::vector<SpriteAngle> pairs;
  pairs.reserve(ChannelList.size());
  for (CNodeMapKeyControl* channel : ChannelList) {
    if (!channel) continue;
    if (const Result result = channel->ApplyControls(time); result != QV_S_OK) return result;
    pairs.push_back(channel->CurrentValue);
  }
  combination = ChannelCombination(std::move(pairs));
  return QV_S_OK;
}

void CNodeLayerMapControl::TransferFields(Record& record) {
  TransferCombinations(record, Entries);
}

void CNodeLayerMapControl::ForEachPart(Parts& parts) {
  CNodeMapBaseControl::ForEachPart(parts);
  CountValues(parts, GetLongestSize(std::views::values(Entries)));
}

Result CNodeLayerMapControl::ApplyControls(Time time) {
  ChannelCombination combination;
  if (const Result result = CombineChannels(time, combination); result != QV_S_OK) return result;
  CurrentLayers.clear();
  return ShowMappedLayers(Entries, combination, CurrentLayers, *this);
}

void CNodePatchObjMapControl::TransferFields(Record& record) {
  TransferCombinations(record, Entries);
}

void CNodePatchObjMapControl::ForEachPart(Parts& parts) {
  CNodeMapBaseControl::ForEachPart(parts);
  CountValues(parts, GetLongestSize(std::views::values(Entries)));
}

Result CNodePatchObjMapControl::ApplyControls(Time time) {
  ChannelCombination combination;
  if (const Result result = CombineChannels(time, combination); result != QV_S_OK) return result;
  CurrentPatchPairs.clear();
  return FindMappedPatches(combination, CurrentPatchPairs);
}

}  // namespace QV
