#include "engine/controls/transform/rts_layer_control.h"

#include <algorithm>
#include <array>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Adds one transform to what the channels before it gave.
void Stack(CRts& local, const CRts& added) {
  local.Sign = std::min(local.Sign, added.Sign);
  local.Scale = {local.Scale.x * added.Scale.x, local.Scale.y * added.Scale.y, local.Scale.z * added.Scale.z};
  local.Stretch = MultiplyQuaternion(local.Stretch, added.Stretch);
  local.Rotate = MultiplyQuaternion(local.Rotate, added.Rotate);
  local.Translate += added.Translate;
}

void Widen(CRTSControl::StickyRange& range, const CRTSControl::StickyRange& other) {
  if (!range.Enable) {
    range = other;
  } else if (other.Enable) {
    range.Start = std::min(range.Start, other.Start);
    range.End = std::max(range.End, other.End);
  }
}

}  // namespace

void CRTSLayerControl::TransferFields(Record& record) {
  record.Links(ChannelList, record.Since(2, 3));
  if (!record.Since(2, 4)) return TransferTable(record);

  // A mode stood for the type up to version 2.05: 1 constrains backward, by the weights.
  int32_t mode = LayerType == ELayerType::LAYER_TYPE_BACKWARD_CONSTRAINT;
  if (record.Since(2, 6)) record.Value(LayerType);
  else record.Value(mode);
  if (record.Since(2, 5)) record.Value(LayerTransition);
  if (record.Since(2, 8)) return TransferTracks(record, ChannelWeights);
  TransferColumns(record);
  if (!record.Reading() || record.Since(2, 6)) return;
  LayerType =
      mode == 1 ? ELayerType::LAYER_TYPE_BACKWARD_CONSTRAINT : ELayerType::LAYER_TYPE_FORWARD_CONSTRAINT;
  ComputeConstraints(mode != 0);
}

// A track for each channel, without their number; up to version 2.06 as a list for each field.
void CRTSLayerControl::TransferColumns(Record& record) {
  ChannelWeights.resize(ChannelList.size());
  for (std::vector<CWeightKey>& track : ChannelWeights) {
    if (record.Since(2, 7)) {
      record.Keys(track);
      continue;
    }
    KeyColumns columns(record, track);
    columns.Times(2, 7);
    columns.Value(&CWeightKey::Weight);
    columns.Skip<float>();
    columns.Value(&CWeightKey::TransitionType);
    if (record.Since(2, 6)) columns.Value(&CWeightKey::Constraint);
  }
}

// The channels shared their keys up to version 2.03: a row of weights for each.
void CRTSLayerControl::TransferTable(Record& record) {
  std::vector<CWeightKey> keys;
  if (!ChannelWeights.empty()) keys = ChannelWeights[0];
  std::vector<std::vector<float>> rows(keys.size());
  for (size_t i = 0; i < rows.size(); ++i) {
    for (const std::vector<CWeightKey>& track : ChannelWeights)
      rows[i].push_back(i < track.size() ? track[i].Weight : 0);
  }
  record.List(rows, 4, [&record](std::vector<float>& row) { record.Array(row); });
  KeyColumns columns(record, keys);
  columns.Times(2, 7);
  if (record.Since(2, 1)) {
    columns.Skip<float>();
    columns.Value(&CWeightKey::TransitionType);
  }
  if (!record.Reading()) return;

  const auto isShort = [this](const std::vector<float>& row) { return row.size() < ChannelList.size(); };
  if (rows.size() < keys.size() || std::ranges::any_of(rows, isShort)) return record.Fail(QV_E_BADFORMAT);
  ChannelWeights.assign(ChannelList.size(), keys);
  for (size_t channel = 0; channel < ChannelList.size(); ++channel) {
    for (size_t i = 0; i < keys.size(); ++i) ChannelWeights[channel][i].Weight = rows[i][channel];
  }
  LayerType = ELayerType::LAYER_TYPE_FORWARD_CONSTRAINT;
  LayerTransition = ELayerTransition::LAYER_TRANSITION_RTS;
  ComputeConstraints(false);
}

// For keys from before there were constraints. Without them, the second of two channels used to keep the
// first one from passing anything on where it had no weight.
void CRTSLayerControl::ComputeConstraints(bool fromWeights) {
  for (std::vector<CWeightKey>& track : ChannelWeights) {
    for (CWeightKey& key : track) key.Constraint = fromWeights ? 1 - std::min(key.Weight, 1.0f) : 1;
  }
  if (fromWeights || ChannelWeights.size() != 2) return;
  for (CWeightKey& key : ChannelWeights[0]) key.Constraint = IsNearZero(ShareAt(1, key.Time).Weight) ? 0 : 1;
}

void CRTSLayerControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array typeNames{u"LAYER_TYPE_BACKWARD_CONSTRAINT", u"LAYER_TYPE_FORWARD_CONSTRAINT"};
  static constexpr std::array transitionNames{u"LAYER_TRANSITION_WEIGHT", u"LAYER_TRANSITION_RTS"};
  visitor.Member(u"SharedLastIndex", &SharedLastIndex);
  visitor.EnumMember(u"LayerType", LayerType, typeNames);
  visitor.EnumMember(u"LayerTransition", LayerTransition, transitionNames);
  DescribeTracks(visitor, ChannelWeights);
}

CRTSLayerControl::Share CRTSLayerControl::ShareAt(size_t channel, Time time) {
  const auto keys = FindWeight(channel, time);
  if (!keys) return {0, 1};
  if (LayerTransition == ELayerTransition::LAYER_TRANSITION_RTS)
    return {keys.Previous->Weight, keys.Previous->Constraint};
  const float fraction = keys.Eased();
  return {keys.Between(&CWeightKey::Weight, fraction), keys.Between(&CWeightKey::Constraint, fraction)};
}

std::vector<float> CRTSLayerControl::WeightsAt(Time time) {
  std::vector<float> weights(ChannelList.size());
  const bool backward = LayerType == ELayerType::LAYER_TYPE_BACKWARD_CONSTRAINT;
  float factor = 1;
  for (size_t i = 0; i < weights.size(); ++i) {
    const size_t channel = backward ? weights.size() - 1 - i : i;
    const Share share = ShareAt(channel, time);
    weights[channel] = share.Weight * factor;
    factor *= share.Constraint;
  }
  return weights;
}

Result CRTSLayerControl::UpdateControls(Time time) {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  if (ChannelList.empty()) {
    ResetFromSlaveMode();
    return QV_S_OK;
  }
  const Time local = ScaleTime(time);
  const std::vector<float> weights = WeightsAt(local);
  CRts stacked;
  StickyRange sticky{false, TIME_ENDLESS, TIME_ZERO};
  for (size_t index = 0; index < ChannelList.size(); ++index) {
    CRTSControl* channel = ChannelList[index];
    if (!channel || weights[index] == 0) continue;
    if (const Result result = channel->UpdateControls(local); result.Failed()) return result;
    const CRts& none = channel->Local.Sign < 0 ? CRts::MIRROR : CRts::IDENTITY;
    Stack(stacked, InterpolateRts(none, channel->Local, weights[index]));
    Widen(sticky, channel->Sticky);
  }
  Local = stacked;
  Sticky = sticky;
  UpdateWorldParts();
  return QV_S_OK;
}

}  // namespace QV
