#include "engine/controls/transform/rts_switcher_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CRTSSwitcherControl::TransferFields(Record& record) {
  record.Links(ChannelList);
  if (record.Since(1, 1)) return record.Keys(Keys);

  KeyColumns columns(record, Keys);
  columns.Times(1, 1);
  columns.Value(&CSwChannelKey::Channel);
  const std::vector<float> blends = columns.List(1.0f);
  columns.Value(&CSwChannelKey::TransitionType);
  for (size_t i = 0; i < Keys.size(); ++i) {
    if (blends[i] == 0) Keys[i].TransitionType = ETransitionType::TT_STEP;
  }
}

void CRTSSwitcherControl::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeys(visitor, Keys);
}

Result CRTSSwitcherControl::UpdateControls(Time time) {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  if (ChannelList.empty()) {
    ResetFromSlaveMode();
    return QV_S_OK;
  }
  const Time local = MapRepeatTime(time);
  const auto channel = [this](int32_t index) { return GetChannel(static_cast<uint32_t>(index)); };
  if (!FindKeyInForce(local, Keys, lastKey)) return ShowBlend(channel(0), local, channel(0), local, 1);
  const auto keys = FindKeysAround(local, Keys, lastKey);  // from a key at this time, that key alone
  return ShowBlend(channel(keys.Previous->Channel), local, channel(keys.Next->Channel), local, keys.Eased());
}

}  // namespace QV
