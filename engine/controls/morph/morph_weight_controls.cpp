#include "engine/controls/morph/morph_weight_controls.h"

#include <algorithm>
#include <optional>

#include "engine/controls/keys.h"
#include "engine/controls/morph/morpher_control.h"
#include "engine/controls/work.h"

namespace QV {

void CMorphWeightBaseControl::TransferFields(Record& record) {
  record.Array(MorphOffset);
}

// The morpher goes through its weights and constraints for each control that writes into it.
void CMorphWeightBaseControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  if (const auto* morpher = GetTargetAs<CMorpherControl>())
    CountValues(parts, morpher->Weights.size() + morpher->Constraints.size());
}

void CMorphWeightBaseControl::DescribeFields(CMemberVisitor& visitor) {
  DescribeValues(visitor, u"Morph Offset", MorphOffset);
}

Result CMorphWeightBaseControl::ApplyData() {
  if (!Active) return QV_S_FALSE;
  auto* morpher = GetTargetAs<CMorpherControl>();
  if (!morpher) return Object ? QV_E_BADFORMAT : QV_E_INVALIDARG;
  const KeepModified keep(*morpher);
  morpher->SetWeights(MorphOffset);
  return QV_S_OK;
}

size_t CMorphWeightBaseControl::MostWeights() const {
  constexpr size_t forAnyTarget = 1 << 13;  // a character has some hundreds
  const auto* morpher = GetTargetAs<CMorpherControl>();
  return std::max(forAnyTarget,
                  morpher ? std::min(morpher->Weights.size(), morpher->ChannelMorphData.size()) : 0);
}

void CMorphWeightKeyControl::TransferFields(Record& record) {
  TransferTracks(record, WeightKeys);
}

void CMorphWeightKeyControl::ForEachPart(Parts& parts) {
  CMorphWeightBaseControl::ForEachPart(parts);
  parts.Work(WeightKeys.size());
}

void CMorphWeightKeyControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Open(u"Weight Keys");
  DescribeTracks(visitor, WeightKeys);
  visitor.Close();
}

Result CMorphWeightKeyControl::ApplyControls(Time time) {
  for (size_t track = WeightKeys.size(); track < std::min(lastIndices.size(), MorphOffset.size()); ++track)
    MorphOffset[track] = 0;  // of a track that has gone since
  lastIndices.resize(WeightKeys.size());
  if (MorphOffset.size() < WeightKeys.size()) MorphOffset.resize(WeightKeys.size());
  for (size_t track = 0; track < WeightKeys.size(); ++track) {
    const auto keys = FindKeysAround(time, WeightKeys[track], lastIndices[track]);
    MorphOffset[track] = keys ? keys.Between(&CWeightKey::Weight, keys.Eased()) : 0;
  }
  return QV_S_OK;
}

Time CMorphWeightKeyControl::GetEndTime() const {
  return GetLatestTrackTime(WeightKeys);
}

void CMorphWeightLayerControl::TransferFields(Record& record) {
  record.Links(ChannelList);
  if (record.Since(1, 2)) record.Array(BeginChannel);
  if (record.Since(1, 3)) record.Array(ChannelWeights);
  else FitChannelValues();
}

void CMorphWeightLayerControl::ForEachPart(Parts& parts) {
  CLayer::ForEachPart(parts);
  parts.Work(ChannelList.size() * StepsForWeights());
}

void CMorphWeightLayerControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"BeginChannel", &BeginChannel);
  visitor.Member(u"ChannelWeights", &ChannelWeights);
}

// At version 1.00 the channels may be stored without their target.
Result CMorphWeightLayerControl::PostLoad(const CLoadContext& context) {
  if (!Object || context.StoredVersion(Info) > 100) return QV_S_OK;
  for (CMorphWeightBaseControl* channel : ChannelList) {
    if (channel) static_cast<void>(channel->SetTarget(Object));
  }
  return QV_S_OK;
}

void CMorphWeightLayerControl::ForEachChannelValue(const ChannelValues& values) {
  values.Keep(BeginChannel);
  values.Keep(ChannelWeights, 1);
}

Result CMorphWeightLayerControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK || ChannelList.empty()) return result;
  for (CMorphWeightBaseControl* channel : ChannelList) {
    if (!channel) continue;
    if (const Result result = channel->ApplyControls(time); result.Failed()) return result;
  }
  uint64_t count = 0;
  for (size_t index = 0; index < ChannelList.size(); ++index) {
    if (ChannelList[index]) count = std::max(count, BeginOf(index) + ChannelList[index]->MorphOffset.size());
  }
  if (count > MostWeights()) return QV_E_OUTOFRANGE;
  ResizeWeights(count);
  for (size_t index = 0; index < ChannelList.size(); ++index) AddWeightsOf(index);
  return QV_S_OK;
}

void CMorphWeightLayerControl::AddWeightsOf(size_t index) {
  if (!ChannelList[index]) return;
  const float factor = index < ChannelWeights.size() ? ChannelWeights[index] : 1;
  size_t place = BeginOf(index);
  for (const float weight : ChannelList[index]->MorphOffset) MorphOffset[place++] += factor * weight;
}

void CMorphWeightClipControl::TransferFields(Record& record) {
  TransferClips(record);
}

void CMorphWeightClipControl::ForEachPart(Parts& parts) {
  CClip::ForEachPart(parts);
  constexpr size_t blendedClips = 2;
  parts.Work(blendedClips * StepsForWeights() + Clips.size());
}

Result CMorphWeightClipControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  if (Clips.empty()) {
    ClearWeights();
    return QV_S_FALSE;
  }
  const ClipPlace place = FindClip(time);
  const CClipKey& clip = Clips[place.Previous];
  const CClipKey& next = Clips[place.Next];
  const Result shown = ShowClip(clip, place.HasBegun ? time : clip.Time);
  if (shown.Failed() || place.Next == place.Previous) return shown;
  if (place.UntilNext == 0) return ShowClip(next, next.Time);
  const std::optional<float> share = GetTransitionWeight(clip, next, place.UntilNext);
  return share ? FadeInto(next, *share) : QV_S_OK;
}

// A clip without a source has no weights.
Result CMorphWeightClipControl::EvaluateClip(const CClipKey& clip, Time time,
                                             std::span<const float>& weights) const {
  if (const Result result = ApplyClip(clip, time); result.Failed()) return result;
  if (const CMorphWeightBaseControl* source = GetSource(clip)) weights = source->MorphOffset;
  return weights.size() > MostWeights() ? QV_E_OUTOFRANGE : QV_S_OK;
}

Result CMorphWeightClipControl::ShowClip(const CClipKey& clip, Time time) {
  std::span<const float> weights;
  if (const Result result = EvaluateClip(clip, time, weights); result.Failed()) return result;
  MorphOffset.assign(weights.begin(), weights.end());
  return QV_S_OK;
}

// From the control's own weights: both clips may play the same source.
Result CMorphWeightClipControl::FadeInto(const CClipKey& next, float share) {
  std::span<const float> weights;
  if (const Result result = EvaluateClip(next, next.Time, weights); result.Failed()) return result;
  if (MorphOffset.size() < weights.size()) MorphOffset.resize(weights.size());
  for (size_t i = 0; i < MorphOffset.size(); ++i)
    MorphOffset[i] += ((i < weights.size() ? weights[i] : 0) - MorphOffset[i]) * share;
  return QV_S_OK;
}

}  // namespace QV
