#include "engine/controls/morph/morpher_control.h"

#include <algorithm>
#include <cmath>

#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/spatial/geometry.h"

namespace QV {

void CMorpherControl::CConstraintData::Transfer(Record& record) {
  record.KeyLevel(Info);
  record.Value(Channel);
  record.Value(TargetChannel);
  record.Value(Maximum);
}

void CMorpherControl::CConstraintData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"Channel", &Channel);
  visitor.Member(u"TargetChannel", &TargetChannel);
  visitor.Member(u"Maximum", &Maximum);
}

void CMorpherControl::TransferFields(Record& record) {
  if (!record.Since(1, 1)) record.Skip<ObjectID>();
  record.Links(OwnedObjects);
  record.Links(ChannelMorphData);
  record.Array(Weights);
  record.Value(Quantity);
  if (record.Since(1, 2)) record.Keys(Constraints);
}

void CMorpherControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  parts.Own(OwnedObjects, Parts::Unresolved);
  parts.Own(ChannelMorphData, Parts::Unresolved);
  uint64_t values = Weights.size();
  for (const CMorphData* data : ChannelMorphData) {
    if (data) values += data->DeltaVertices.size() + data->IndexRuns.size();
  }
  parts.Work(ChannelMorphData.size());
  CountValues(parts, values);
}

void CMorpherControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Weight", &Weights);
  visitor.Member(u"Quantity", &Quantity);
  DescribeKeys(visitor, u"Constraints", Constraints);
}

bool CMorpherControl::HasContent() {
  return !OwnedObjects.empty() || !ChannelMorphData.empty() || CDataControl::HasContent();
}

void CMorpherControl::SetWeights(std::span<const float> source) {
  for (size_t channel = 0; channel < Weights.size(); ++channel)
    Weights[channel] = channel < source.size() && GetMorphData(channel) ? source[channel] : 0;
  for (const CConstraintData& constraint : Constraints) Constrain(constraint);
  Modified = true;
}

void CMorpherControl::Constrain(const CConstraintData& constraint) {
  const size_t channel = static_cast<uint32_t>(constraint.Channel);
  const size_t other = static_cast<uint32_t>(constraint.TargetChannel);
  if (std::max(channel, other) >= std::min(Weights.size(), ChannelMorphData.size())) return;
  if (!ChannelMorphData[channel]) return;
  float& weight = Weights[channel];
  if (channel == other) weight = std::min(weight, constraint.Maximum);
  else if (constraint.Maximum < weight + Weights[other])
    weight = std::max(constraint.Maximum - Weights[other], 0.0f);
}

Result CMorpherControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  auto* mesh = GetTargetAs<CGeometry>();
  if (!mesh) return Object ? QV_E_BADFORMAT : QV_E_INVALIDARG;
  const std::span<CVector3<float>> positions(mesh->WorldXYZ);
  for (size_t channel = 0; channel < Weights.size(); ++channel) {
    const CMorphData* data = std::abs(Weights[channel]) >= ZERO_TOLERANCE ? GetMorphData(channel) : nullptr;
    if (!data || data->DeltaVertices.empty()) continue;
    data->AddTo(positions, Weights[channel]);
    mesh->ReCaculateNormal = true;
  }
  return QV_S_OK;
}

}  // namespace QV
