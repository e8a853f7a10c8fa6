#include "engine/controls/node/node_sel_control.h"

#include "base/text.h"
#include "engine/controls/keys.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/scene/nodes/sel_node.h"

namespace QV {

void CNodeSelControl::TransferFields(Record& record) {
  if (record.Since(1, 1)) {
    record.Keys(Keys);
  } else {
    KeyColumns columns(record, Keys);
    columns.Times(1, 1);
    columns.Value(&CSelKey::Sel);
  }
  if (record.Since(1, 2)) record.Value(Mask);
  else if (record.Reading()) Mask = UINT32_MAX;
}

void CNodeSelControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeyGroup(visitor, u"CNodeSelControl Member", u"Last Index", LastIndex, Keys);
  visitor.TextMember(u"Mask", NumberToWideString(Mask));
  CDataControl::DescribeMembers(visitor);
}

Result CNodeSelControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  const CSelKey* key = FollowKey(time);
  if (auto* node = GetTargetAs<CSelNode>()) {
    if (key && node->SelNodeNo < 0) node->OwnSelNodeNo.Restore(node->SelNodeNo);
    const auto mask = static_cast<int32_t>(Mask);
    const int32_t shown = node->SelNodeNo;
    int32_t sel = shown & ~mask;
    if (key) sel = key->Sel < 0 || shown < 0 ? key->Sel : (key->Sel & mask) | sel;
    node->OwnSelNodeNo.Replace(node->SelNodeNo, sel);
    node->OwnSelTime.Replace(node->SelTime, GetRunStartTime(LastIndex));
  }
  return key ? QV_S_OK : QV_S_FALSE;
}

Time CNodeSelControl::GetRunStartTime(size_t index) const {
  if (index >= Keys.size()) return TIME_ZERO;
  while (index > 0 && Keys[index - 1].Sel == Keys[index].Sel) --index;
  return index == 0 ? TIME_ZERO : Keys[index].Time;
}

}  // namespace QV
