#include "engine/controls/node/node_layer_control.h"

#include <ranges>
#include <span>

#include "engine/controls/keys.h"
#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/nodes/sel_node.h"

namespace QV {

void CNodeLayerKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(Layer);
  if (record.Since(1, 1)) record.Array(RelativeLayer);
}

void CNodeLayerKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"Layer", &Layer);
  visitor.Member(u"Relative Layer", &RelativeLayer);
}

void CNodeLayerControl::TransferFields(Record& record) {
  if (record.Since(1, 1)) return record.Keys(Keys);

  KeyColumns columns(record, Keys);
  columns.Times(1, 1);
  columns.Value(&CLayerKey::Layer);
}

void CNodeLayerControl::ForEachPart(Parts& parts) {
  CHoldControl::ForEachPart(parts);
  CountValues(parts, GetLongestSize(Keys, &CLayerKey::RelativeLayer));
}

void CNodeLayerControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"CNodeLayerControl Member", u"LastIndex", LastIndex, Keys);
  CDataControl::DescribeMembers(visitor);
}

Result CNodeLayerControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  const CLayerKey* key = FollowKey(time);
  auto* node = GetTargetAs<CSelNode>();
  if (!node) return QV_S_OK;
  node->RtLayer = key ? key->Layer : node->Layer;

  // The last layers that a key has had stay in force, unless another control has just set some.
  const auto begun = std::views::reverse(std::span(Keys).first(key ? LastIndex + 1 : 0));
  const auto hasLayers = [](const CLayerKey& begunKey) { return !begunKey.RelativeLayer.empty(); };
  const auto shown = std::ranges::find_if(begun, hasLayers);
  const bool isLeft = shown != begun.begin() && node->OwnRelativeLayer.IsNew();
  if (shown != begun.end() && !isLeft)
    node->OwnRelativeLayer.Replace(node->RelativeLayer, shown->RelativeLayer);
  return QV_S_OK;
}

}  // namespace QV
