#include "engine/controls/data/data_switcher_control.h"

#include "engine/controls/keys.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CDataSwitcherControl::TransferFields(Record& record) {
  record.Links(ChannelList);
  if (record.Since(1, 1)) return record.Keys(Keys);

  KeyColumns columns(record, Keys);
  columns.Times(1, 1);
  columns.Value(&CChannelKey::Channel);
}

void CDataSwitcherControl::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeys(visitor, Keys);
  visitor.Member(u"Last Key Index", &LastKeyIndex);
}

Result CDataSwitcherControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  if (ChannelList.empty()) return QV_S_OK;
  const Time local = MapRepeatTime(time);
  const CChannelKey* key = FindKeyInForce(local, Keys, LastKeyIndex.value);
  for (size_t index = key ? static_cast<uint32_t>(key->Channel) : 0; index < ChannelList.size(); ++index) {
    CDataControl* channel = ChannelList[index];
    if (channel && channel->Active) return channel->ApplyControls(local);
  }
  return QV_S_FALSE;
}

}  // namespace QV
