#include "engine/controls/transform/rts_control.h"

#include <array>
#include <cstring>
#include <utility>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CRTSControl::TransferFields(Record& record) {
  if (record.Since(2, 2)) return record.Value(SlaveMode);
  if (!record.Since(2, 1)) return;
  bool isIdentity = SlaveMode == ESlaveMode::SM_IDENTITY_LOCAL;
  record.Value(isIdentity);
  if (record.Reading()) SlaveMode = isIdentity ? ESlaveMode::SM_IDENTITY_LOCAL : ESlaveMode::SM_DEFAULT_BASIS;
}

void CRTSControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array modeNames{u"SM_DEFAULT_BASIS", u"SM_IDENTITY_LOCAL", u"SM_CURRENT_WORLD"};
  visitor.Member(u"Local", &Local);
  visitor.Member(u"WorldScale", &WorldScale);
  visitor.Member(u"WorldRotate", &WorldRotate);
  visitor.Member(u"WorldMatrix", &WorldMatrix);
  visitor.EnumMember(u"SlaveMode", SlaveMode, modeNames);
  visitor.Member(u"Sticky.Enable", &Sticky.Enable);
  visitor.TimeMember(u"Sticky.Start", Sticky.Start);
  visitor.TimeMember(u"Sticky.End", Sticky.End);
}

Result CRTSControl::ResolveReferences(const CLoadContext& context) {
  if (!GetTargetAs<CSpatial>()) Object = nullptr;
  return CControl::ResolveReferences(context);
}

Result CRTSControl::SetTarget(CTamor* object) {
  if (object && !dynamic_cast<CSpatial*>(object)) return QV_E_BADFORMAT;
  return CControl::SetTarget(object);
}

Result CRTSControl::ApplyTransform() {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  CSpatial& target = *GetTarget();
  target.IsAtRest = false;
  target.Local = Local;
  target.WorldScale = WorldScale;  // one by one, as they were stored a moment ago: a whole copy stalls
  target.WorldRotate = WorldRotate;
  target.WorldMatrix = WorldMatrix;
  target.Sticky.Enable = Sticky.Enable;
  target.Sticky.Start = Sticky.Start;
  target.Sticky.End = Sticky.End;
  if (target.PutByHost) target.PutByHost->Last = target.GetPlacement();
  return QV_S_OK;
}

Result CRTSControl::CanEvaluate() const {
  if (!Active) return QV_S_FALSE;
  return Object ? QV_S_OK : QV_E_INVALIDARG;
}

void CRTSControl::ResetFromSlaveMode() {
  switch (SlaveMode) {
    case ESlaveMode::SM_DEFAULT_BASIS:
      Local = GetTarget()->Basis;
      return UpdateWorldParts();
    case ESlaveMode::SM_IDENTITY_LOCAL:
      Local = CRts::IDENTITY;
      return UpdateWorldParts();
    case ESlaveMode::SM_CURRENT_WORLD:
      return StayInPlace();
  }
}

void CRTSControl::StartFromTarget() {
  const CSpatial& target = *GetTarget();
  if (!target.IsAtRest) return CopyTransform(target.Local, target);
  Local = target.Basis;
  UpdateWorldParts();
}

void CRTSControl::StayInPlace() {
  if (GetTarget()->IsAtRest) {
    if (const std::optional<CRts>& given = FindGivenPlace()) {
      Local = *given;
      return UpdateWorldParts();
    }
  }
  StartFromTarget();
}

const std::optional<CRts>& CRTSControl::FindGivenPlace() {
  CSpatial& target = *GetTarget();
  const CSpatial::Placement present = target.GetPlacement();
  CSpatial::HostPlace& host = target.PutByHost.Make(std::nullopt, target.Basis, present);
  if (std::exchange(host.Basis, target.Basis) != target.Basis) host.Given.reset();
  const CSpatial::Placement last = std::exchange(host.Last, present);
  if (std::memcmp(&present, &last, sizeof last) == 0) return host.Given;
  const bool isMoved = present.Local != last.Local;
  if (isMoved && present.Local == target.Basis) {
    host.Given.reset();
    return host.Given;
  }
  const CRts former = host.Given.value_or(target.Basis);
  CRts given = isMoved ? present.Local : former;
  bool isTurned = present.Local.Rotate != last.Local.Rotate;
  if (!isMoved) {  // physics knows the world alone
    CopyTransform(present.Local, present.World);
    UpdateLocal();
    given.Translate = Local.Translate;
    given.Rotate = Local.Rotate;
    isTurned = Matrix4GetRotation3(present.World.WorldMatrix) != Matrix4GetRotation3(last.World.WorldMatrix);
  }
  if (!isTurned) given.Rotate = former.Rotate;  // controls may have turned the object since
  if (given == given) host.Given = given;       // what is no number would stay for good
  return host.Given;
}

void CRTSControl::KeepCurrentWorld(const Record& record) {
  if (record.Reading() && record.StoredVersion(CRTSControl::Info) < 202)
    SlaveMode = ESlaveMode::SM_CURRENT_WORLD;
}

void CRTSControl::UpdateWorldParts() {
  const CSpatial& target = *GetTarget();
  PlaceInWorld(*this, Local, target.Parent.Get(), target.Inherited);
}

void CRTSControl::UpdateLocal() {
  const CSpatial& target = *GetTarget();
  CMatrix4 matrix = WorldMatrix;
  if (target.Parent) MatrixToParentSpace(matrix, *target.Parent, target.Inherited);
  Local = GetStart();
  Local.Translate = matrix.Translation();
  Local.Rotate = QuaternionFromMatrix3(DecomposeMatrixToRotation(matrix).Rotation);
}

void CRTSControl::CopyTransform(const CRts& local, const CWorldParts& world) {
  Local = local;
  static_cast<CWorldParts&>(*this) = world;
}

Result CRTSControl::ShowBlend(CRTSControl* from, Time fromTime, CRTSControl* to, Time toTime, float weight) {
  if (!from || !to) {
    ResetFromSlaveMode();
    return QV_S_OK;
  }
  if (const Result result = from->UpdateControls(fromTime); result.Failed()) return result;
  if (to != from) {
    if (const Result result = to->UpdateControls(toTime); result.Failed()) return result;
  }
  Local = to == from ? from->Local : InterpolateRts(from->Local, to->Local, weight);
  UpdateWorldParts();
  return QV_S_OK;
}

}  // namespace QV
