#include "engine/controls/transform/blink_control.h"

#include <algorithm>

#include "engine/controls/keys.h"
#include "engine/controls/transform/linked_objects.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CBlinkControl::TransferFields(Record& record) {
  KeepCurrentWorld(record);
  record.Link(Dst);
  if (record.Since(1, 2)) {
    record.Value(Offset);
  } else if (record.Since(1, 1)) {
    for (float* component : {&Offset.w, &Offset.x, &Offset.y, &Offset.z}) record.Value(*component);
  }
  record.Value(Contraint);
  record.Value(ConstraintSpace);
  KeyColumns columns(record, Keys);
  columns.Times(1, 2);
  columns.Value(&CKey::Weight);
  columns.Value(&CKey::TransitionType);
}

void CBlinkControl::ForEachPart(Parts& parts) {
  CRTSControl::ForEachPart(parts);
  parts.Refer(Dst);
}

Result CBlinkControl::ResolveOwnNames(NameFinder& finder) {
  finder.FindAgain(Dst);
  return CRTSControl::ResolveOwnNames(finder);
}

void CBlinkControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.ObjectMember(u"Dst", Dst);
  visitor.Member(u"Offset", &Offset);
  visitor.Member(u"Contraint", &Contraint);
  visitor.Member(u"ConstraintSpace", &ConstraintSpace);
  for (uint32_t index = 0; index < Keys.size(); ++index) {
    visitor.OpenElement(index);
    visitor.TimeMember(u"Time", Keys[index].Time);
    visitor.Member(u"Weight", &Keys[index].Weight);
    visitor.EnumMember(u"TransitionType", Keys[index].TransitionType, TRANSITION_NAMES);
    visitor.Close();
  }
}

Time CBlinkControl::GetEndTime() const {
  return GetLastKeyTime(Keys);
}

Result CBlinkControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  if (!Active || !Dst) return QV_S_FALSE;
  const Result result = Dst->GetDataUpdateDepthWithParent(time, depth);
  depth.RaiseTo(depth + 1);
  return result;
}

Result CBlinkControl::UpdateControls(Time time) {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  if (const auto keys = FindKeysAround(MapRepeatTime(time), Keys, LastIndex.value)) {
    const float fraction = EaseValue(keys.Fraction, keys.Next->TransitionType, 50);
    PullTowardsDst(keys.Between(&CKey::Weight, fraction));
  } else {
    ResetFromSlaveMode();
  }
  if (Contraint && Dst) StayAbovePlane();
  UpdateWorldParts();
  return QV_S_OK;
}

void CBlinkControl::PullTowardsDst(float weight) {
  const CSpatial& target = *GetTarget();
  Local = GetStart();
  const CQuaternion rotation = MultiplyQuaternion(target.Basis.Rotate, Offset);
  Local.Rotate = QuaternionSlerp(Local.Rotate, rotation, weight);
  if (!Dst) return;
  CVector3<float> place = Dst->WorldMatrix.Translation();
  if (target.Parent) PointToParentSpace(place, target.Parent->WorldMatrix, target.Inherited);
  Local.Translate = LerpVector3(Local.Translate, place, weight);
}

void CBlinkControl::StayAbovePlane() {
  const CSpatial* parent = GetTarget()->Parent;
  const CMatrix4 parentWorld = parent ? parent->WorldMatrix : CMatrix4::IDENTITY;
  const CMatrix4 toPlane = MatrixMultiply(MatrixInverse(Dst->WorldMatrix), ConstraintSpace);
  CVector3<float> place = Vec3TransformCoord(Vec3TransformCoord(Local.Translate, parentWorld), toPlane);
  place.y = std::max(place.y, 0.0f);
  place = Vec3TransformCoord(place, MatrixInverse(toPlane));
  Local.Translate = Vec3TransformCoord(place, MatrixInverse(parentWorld));
}

}  // namespace QV
