#include "engine/controls/node/node_mask_controls.h"

#include <map>
#include <set>

#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/nodes/sel_node.h"

namespace QV {
namespace {

// Fills an empty list with the values of others, each where it first occurs.
template <typename Value>
class OrderedUnion {
 public:
  explicit OrderedUnion(std::vector<Value>& list) : list(list) {}

  void Add(const std::vector<Value>& values) {
    for (const Value& value : values) {
      if (known.insert(value).second) list.push_back(value);
    }
  }

 private:
  std::vector<Value>& list;
  std::set<Value> known;
};

}  // namespace

void CNodeMaskKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  if (record.Since(1, 1)) return record.Array(Masks);
  record.List(Masks, 8, [&record](uint32_t& mask) {
    record.Skip<uint32_t>();
    record.Value(mask);
  });
}

void CNodeMaskKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  for (uint32_t& mask : Masks) visitor.Member(u"Mask", &mask);
}

void CNodeMaskControl::TransferFields(Record& record) {
  record.Keys(Keys);
}

void CNodeMaskControl::ForEachPart(Parts& parts) {
  CHoldControl::ForEachPart(parts);
  constexpr size_t stepsToUniteMask = 8;  // each owner does, and keeps it
  parts.Work(stepsToUniteMask * GetLongestSize(Keys, &CMaskObjKey::Masks));
}

void CNodeMaskControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"CNodeMaskControl Member", u"LastIndex", LastIndex, Keys);
  CDataControl::DescribeMembers(visitor);
}

Result CNodeMaskControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  const CMaskObjKey* key = FollowKey(time);
  if (!Object) return QV_S_OK;
  ClearMasks();
  if (!key) return QV_S_OK;
  RtMasks = key->Masks;
  const auto priority = static_cast<int32_t>(ClampToInt32(Priority));
  for (const uint32_t mask : key->Masks) RtMaskPriorities.emplace_back(priority, mask);
  return QV_S_OK;
}

void CNodeMaskControl::ClearMasks() {
  RtMasks.clear();
  RtMaskPriorities.clear();
}

void CNodeMaskClipControl::TransferFields(Record& record) {
  TransferClips(record);
}

Result CNodeMaskClipControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  if (!Object) return QV_E_INVALIDARG;
  const Time local = MapRepeatTime(time);
  const CClipKey* clip = FollowClip(local);
  LastIndex = static_cast<uint32_t>(LastClip);  // which is the one that the inspector shows
  const CNodeMaskControl* source = clip ? GetSource(*clip) : nullptr;
  if (!source) {
    ClearMasks();
    return QV_S_FALSE;
  }
  if (const Result result = ApplyClip(*clip, local); result.Failed()) return result;
  RtMasks = source->RtMasks;
  RtMaskPriorities = source->RtMaskPriorities;
  return QV_S_OK;
}

void CNodeMaskLayerControl::TransferFields(Record& record) {
  record.Links(ChannelList);
  TransferTracks(record, ChannelWeights);
}

void CNodeMaskLayerControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CRTSLayerControl Member");
  visitor.Member(u"SharedLastIndex", &SharedLastIndex);
  DescribeTracks(visitor, ChannelWeights);
  visitor.Close();
  CNodeMaskControl::DescribeMembers(visitor);
}

Result CNodeMaskLayerControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  ClearMasks();
  OrderedUnion masks(RtMasks);
  OrderedUnion priorities(RtMaskPriorities);
  std::map<const CNodeMaskControl*, bool> added;  // a file can list a channel any number of times
  for (size_t index = 0; index < ChannelList.size(); ++index) {
    CNodeMaskControl* channel = ChannelList[index];
    if (!channel) continue;
    const auto [entry, isNew] = added.try_emplace(channel, false);
    if (const Result result = isNew ? channel->ApplyControls(time) : QV_S_OK; result.Failed()) return result;
    const bool hasWeight = index < ChannelWeights.size() && !ChannelWeights[index].empty();
    if (!hasWeight || std::exchange(entry->second, true)) continue;
    masks.Add(channel->RtMasks);
    priorities.Add(channel->RtMaskPriorities);
  }
  return QV_S_OK;
}

Result CNodeMaskLayerControl::ApplyData() {
  if (auto* node = GetTargetAs<CSelNode>()) {
    node->RtMasks = RtMasks;
    node->RtMaskPriorities = RtMaskPriorities;
  }
  return QV_S_FALSE;
}

}  // namespace QV
