#include "engine/controls/node/node_attribute_control.h"

#include "engine/controls/keys.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/nodes/sel_node.h"

namespace QV {

void CNodeAttributeControl::TransferFields(Record& record) {
  if (record.Since(1, 1)) return record.Keys(Keys);

  KeyColumns columns(record, Keys);
  columns.Times(1, 1);
  columns.Value(&CAttributeKey::Opacity);
  const std::vector<float> interpolates = columns.List(1.0f);
  columns.Value(&CAttributeKey::TransitionType);
  for (size_t i = 0; i < Keys.size(); ++i) {
    if (interpolates[i] == 0) Keys[i].TransitionType = ETransitionType::TT_STEP;
  }
}

void CNodeAttributeControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CNodeAttributeControl Members");
  visitor.Member(u"Last Index", &LastIndex);
  visitor.Member(u"Opacity", &Opacity);
  DescribeKeys(visitor, u"Keys", Keys);
  visitor.Close();
  CDataControl::DescribeMembers(visitor);
}

Result CNodeAttributeControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  Opacity = ComputeOpacity(time);
  return QV_S_OK;
}

float CNodeAttributeControl::ComputeOpacity(Time time) {
  const auto keys = FindKeysAround(MapRepeatTime(time), Keys, LastIndex.value);
  return keys ? keys.Between(&CAttributeKey::Opacity, keys.Eased()) : 1;
}

Result CNodeAttributeControl::ApplyData() {
  auto* node = GetTargetAs<CSelNode>();
  if (!node) return QV_S_FALSE;
  node->OwnOpacityFactor.Replace(node->OpacityFactor, Opacity);
  return QV_S_OK;
}

Time CNodeAttributeControl::GetEndTime() const {
  return GetLatestKeyTime(Keys);
}

}  // namespace QV
