#include "engine/controls/material/material_layer_control.h"

#include "engine/controls/keys.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMaterialLayerControl::TransferFields(Record& record) {
  record.List(ShareWeights, 4, [&record](std::vector<float>& weights) { record.Array(weights); });
  record.Links(ChannelList, record.Since(2, 1));
  record.Times(ShareTimes, 2, 2);
}

void CMaterialLayerControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"SharedLastIndex", &SharedLastIndex);
  for (uint32_t key = 0; key < ShareTimes.size(); ++key) {
    visitor.OpenElement(key);
    visitor.TimeMember(u"ShareTime", ShareTimes[key]);
    if (key < ShareWeights.size()) visitor.Member(u"TransitionType", &ShareWeights[key]);
    visitor.Close();
  }
}

float CMaterialLayerControl::GetShare(size_t key, size_t channel) const {
  if (ShareTimes.empty() || ShareWeights.empty()) return 1.0f / static_cast<float>(ChannelList.size());
  return key < ShareWeights.size() && channel < ShareWeights[key].size() ? ShareWeights[key][channel] : 0;
}

Result CMaterialLayerControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  const CStandardMaterial* material = GetTarget();
  if (!material) return QV_E_INVALIDARG;
  KeyInterval keys;
  if (!ShareTimes.empty()) keys = FindTimesAround(MapRepeatTime(time), ShareTimes, SharedLastIndex);

  CMaterialValues sum;
  for (size_t index = 0; index < ChannelList.size(); ++index) {
    CMaterialDataControl* channel = ChannelList[index];
    if (!channel) continue;
    static_cast<void>(channel->ApplyControls(time));  // one that can't adds its values as they stand
    const float from = GetShare(keys.Previous, index);
    const float share = from + keys.Fraction * (GetShare(keys.Next, index) - from);
    sum.Add(channel->HasValues() ? channel->Values : CMaterialValues::Of(*material), share);
  }
  SetValues(sum);
  return QV_S_OK;
}

void CMaterialLayerControl::KeepOwnValues(CStandardMaterial& material) {
  CMaterialValues own = Values;
  TakeOwnValues(own, CMaterialValues::Of(material));
  own.WriteTo(material);
  material.Own.Make().Of<CMaterialValues>(material).GoOnFrom(material);
}

void CMaterialLayerControl::TakeOwnValues(CMaterialValues& values, const CMaterialValues& own) const {
  for (const CMaterialDataControl* channel : ChannelList) {
    if (channel) channel->TakeOwnValues(values, own);
  }
}

}  // namespace QV
