#include "engine/controls/deform/ffd_data_control.h"

#include <algorithm>

#include "engine/controls/deform/vertex_math.h"
#include "engine/controls/keys.h"
#include "engine/controls/work.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CFFDDataControl::CFFDKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Array(Points);
}

void CFFDDataControl::CFFDKey::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"FFD Key");
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"Control Points", &Points);
  CTransitionKey::DescribeMembers(visitor);
  visitor.Close();
}

void CFFDDataControl::TransferFields(Record& record) {
  record.Keys(ControlKeys);
}

void CFFDDataControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  // A step for each value, since each control that plays this one keeps them.
  parts.Work(VALUES_PER_VECTOR * GetLongestSize(ControlKeys, &CFFDKey::Points));
}

void CFFDDataControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"QVFFDDataControl Member");
  visitor.Member(u"LastIndex", &LastIndex);
  DescribeKeys(visitor, u"Control Keys", ControlKeys);
  visitor.Close();
  CDataControl::DescribeMembers(visitor);
}

Result CFFDDataControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  if (!Object) return QV_E_INVALIDARG;
  const Time local = MapRepeatTime(time);
  const auto keys = FindKeysAround(local, ControlKeys, LastIndex);
  ControlPoints& points = CurrentPoints;
  if (!keys || local < ControlKeys[0].Time) {
    points.clear();
    return QV_S_FALSE;
  }
  points = keys.Previous->Points;  // those that the next key lacks are held
  const float fraction = keys.Eased();
  for (size_t i = 0; i < std::min(points.size(), keys.Next->Points.size()); ++i)
    points[i] = MixPositions(points[i], keys.Next->Points[i], fraction);
  return QV_S_OK;
}

}  // namespace QV
