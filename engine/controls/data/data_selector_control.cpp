#include "engine/controls/data/data_selector_control.h"

#include "engine/core/record.h"

namespace QV {

void CDataSelectorControl::TransferFields(Record& record) {
  record.Links(ChannelList);
}

Result CDataSelectorControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  size_t selected = 0;
  if (const Result result = SelectChannel(time, selected); result.Failed()) return result;
  CDataControl* channel = GetChannel(selected);
  if (!channel) return QV_S_FALSE;
  const Result result = channel->ApplyControls(MapRepeatTime(time));
  return result.Failed() ? result : QV_S_OK;
}

Result CDataSelectorControl::SelectChannel(Time time, size_t& selected) {
  if (ChannelList.empty()) return QV_E_INVALIDARG;
  selected = 0;
  Activity best{TIME_ZERO, TIME_ZERO, 0};
  for (size_t index = 0; index < ChannelList.size(); ++index) {
    CDataControl* channel = ChannelList[index];
    if (!channel || channel->QueryLatestEvent(time, best) == 0) continue;
    static_cast<void>(channel->UpdatePriority(time));
    selected = index;
    best.Priority = channel->Priority;
  }
  return QV_S_OK;
}

}  // namespace QV
