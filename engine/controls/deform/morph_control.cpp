#include "engine/controls/deform/morph_control.h"

#include "engine/controls/deform/deform_target.h"
#include "engine/controls/deform/vertex_math.h"
#include "engine/controls/keys.h"
#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMorphControl::TransferFields(Record& record) {
  record.Array(MorphOffset);
  record.Array(WeightData);
  record.Times(WeightTime, 2, 2);
  if (!record.Reading() || record.Since(2, 1)) return;
  // The times were counted from a start, which Weight holds while such a record is read.
  for (Time& time : WeightTime) time = SubtractTimes(time, ToTime(Weight));
}

void CMorphControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  CountValues(parts, VALUES_PER_VECTOR * MorphOffset.size());
}

void CMorphControl::DescribeFields(CMemberVisitor& visitor) {
  describedQuantity = static_cast<int32_t>(MorphOffset.size());
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Member(u"Morph Quantity", &describedQuantity);
  visitor.Member(u"Morph Offset", &MorphOffset);
  for (uint32_t index = 0; index < WeightTime.size(); ++index) {
    visitor.OpenElement(index);
    visitor.TimeMember(u"WeightTime", WeightTime[index]);
    if (index < WeightData.size()) visitor.Member(u"WeightData", &WeightData[index]);
    visitor.Close();
  }
}

Result CMorphControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  return WithTarget<CGeometry>(*this, [&](CGeometry& mesh) {
    return WeightTime.empty() ? QV_S_OK : Morph(mesh, WeightAt(ScaleTime(time)));
  });
}

float CMorphControl::WeightAt(Time time) {
  const auto [previous, next, fraction] = FindTimesAround(time, WeightTime, LastIndex.value);
  if (next >= WeightData.size()) return 0;
  return (WeightData[next] - WeightData[previous]) * fraction + WeightData[previous];
}

Result CMorphControl::Morph(CGeometry& mesh, float weight) const {
  if (weight == 0) return QV_S_FALSE;
  if (mesh.WorldXYZUpdated)
    AddOffsets(mesh.WorldXYZ, MorphOffset, Matrix4GetRotation3(mesh.WorldMatrix), weight);
  else AddOffsets(mesh.WorldXYZ, MorphOffset, weight);
  mesh.ReCaculateNormal = true;
  return QV_S_OK;
}

}  // namespace QV
