#include "engine/controls/deform/ffd_data_layer_control.h"

#include <algorithm>
#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CFFDDataLayerControl::TransferFields(Record& record) {
  record.Links(ChannelList);
  TransferTracks(record, ChannelWeights);
}

void CFFDDataLayerControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CFFDLayerControl Member");
  visitor.Member(u"SharedLastIndex", &SharedLastIndex);
  DescribeTracks(visitor, ChannelWeights);
  visitor.Close();
  CFFDDataControl::DescribeMembers(visitor);
}

Result CFFDDataLayerControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  const Time local = ScaleTime(time);
  std::array<CVector3<float>, 4> sums{};
  size_t count = 0;  // of the sums, once a channel has added to them
  for (size_t index = 0; index < ChannelList.size(); ++index) {
    CFFDDataControl* channel = ChannelList[index];
    if (!channel) continue;
    if (const Result result = channel->ApplyControls(local); result.Failed()) return result;
    const auto keys = FindWeight(index, local);
    const ControlPoints& points = channel->CurrentPoints;
    if (!keys || points.empty()) continue;
    count = sums.size();
    const float weight = keys.Between(&CWeightKey::Weight, keys.Eased());
    for (size_t i = 0; i < std::min(sums.size(), points.size()); ++i) sums[i] += points[i] * weight;
  }
  CurrentPoints.assign(sums.data(), sums.data() + count);
  return QV_S_OK;
}

Result CFFDDataLayerControl::ApplyData() {
  if (auto* lattice = GetTargetAs<CFFDData>()) lattice->CurrentPoints = CurrentPoints;
  return QV_S_FALSE;
}

}  // namespace QV
