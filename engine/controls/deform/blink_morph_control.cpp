#include "engine/controls/deform/blink_morph_control.h"

#include <algorithm>

#include "engine/controls/deform/deform_target.h"
#include "engine/controls/deform/vertex_math.h"
#include "engine/controls/keys.h"
#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CBlinkMorphControl::TransferFields(Record& record) {
  record.Array(MorphOffset);
  record.Times(WeightTime, 1, 0);
  record.Array(WeightData);
  record.Array(UpGroupVertexIndexs);
  record.Array(DownGroupVertexIndexs);
  record.Array(TransitionType);
}

void CBlinkMorphControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  CountValues(parts, VALUES_PER_MOVED_VERTEX * MorphOffset.size());
}

void CBlinkMorphControl::DescribeMembers(CMemberVisitor& visitor) {
  describedQuantity = static_cast<int32_t>(MorphOffset.size());
  visitor.Open(u"CBlinkMorphControl Members");
  visitor.Member(u"Morph Quantity", &describedQuantity);
  visitor.Member(u"Last Index", &LastIndex);
  visitor.Member(u"Morph Offset", &MorphOffset);
  visitor.Open(u"Runtime Data");
  for (uint32_t index = 0; index < WeightTime.size(); ++index) {
    visitor.OpenElement(index);
    DescribeTime(visitor, index);
    visitor.Close();
  }
  visitor.Close();
  visitor.Close();
  CDataControl::DescribeMembers(visitor);
}

void CBlinkMorphControl::DescribeTime(CMemberVisitor& visitor, size_t index) {
  visitor.TimeMember(u"Weight Time", WeightTime[index]);
  if (index < WeightData.size()) visitor.Member(u"Weight Data", &WeightData[index]);
  if (index < TransitionType.size() && TransitionType[index] >= ETransitionType::TT_LINEAR)
    visitor.EnumMember(u"Transition Type", TransitionType[index], TRANSITION_NAMES);
  else visitor.TextMember(u"Transition Type", u"TT_NONE");
  if (index < UpGroupVertexIndexs.size()) visitor.Member(u"UpGroupVertexIndexs", &UpGroupVertexIndexs[index]);
  if (index < DownGroupVertexIndexs.size())
    visitor.Member(u"DownGroupVertexIndexs", &DownGroupVertexIndexs[index]);
}

Result CBlinkMorphControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  return WithTarget<CGeometry>(
      *this, [&](CGeometry& mesh) { return WeightTime.empty() ? QV_S_OK : CloseLids(mesh, IsShutAt(time)); });
}

bool CBlinkMorphControl::IsShutAt(Time time) {
  const KeyInterval times = FindTimesAround(time, WeightTime, LastIndex);
  const ETransitionType type =
      times.Next < TransitionType.size() ? TransitionType[times.Next] : ETransitionType::TT_LINEAR;
  return EaseValue(times.Fraction, type, 50) == 1;
}

Result CBlinkMorphControl::CloseLids(CGeometry& mesh, bool shut) const {
  const Positions positions = mesh.WorldXYZ;
  const size_t pairs =
      std::min({MorphOffset.size(), UpGroupVertexIndexs.size(), DownGroupVertexIndexs.size()});
  const auto upper = [this](size_t pair) { return static_cast<size_t>(UpGroupVertexIndexs[pair]); };
  const auto lower = [this](size_t pair) { return static_cast<size_t>(DownGroupVertexIndexs[pair]); };
  const auto exists = [&](size_t pair) { return std::max(upper(pair), lower(pair)) < positions.size(); };
  const auto gap = [&](size_t pair) { return positions[lower(pair)] - positions[upper(pair)]; };
  if (pairs <= REFERENCE_PAIR || !exists(REFERENCE_PAIR)) return QV_S_FALSE;

  const CVector3<float> down = gap(REFERENCE_PAIR);
  shut |= down.Dot(down) < 0.001f;
  for (size_t pair = 0; pair < pairs; ++pair) {
    if (exists(pair) && (shut || (pair != REFERENCE_PAIR && down.Dot(gap(pair)) < 0)))
      positions[upper(pair)] = positions[lower(pair)];
  }
  mesh.MoveToWorld();
  mesh.ReCaculateNormal = true;
  return QV_S_OK;
}

}  // namespace QV
