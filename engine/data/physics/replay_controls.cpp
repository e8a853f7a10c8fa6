#include "engine/data/physics/replay_controls.h"

#include <array>

#include "engine/controls/keys.h"
#include "engine/controls/work.h"
#include "engine/core/parts.h"
#include "engine/data/physics/constraints.h"
#include "engine/data/physics/physics_body.h"

namespace QV {

Result CReplayControl::Assign(CReplayControl& target, ReleaseList& released,
                              const std::function<void()>& assignment) {
  return CDataControl::Assign(target, released, [&] {
    assignment();
    target.LastIndex = 0;
  });
}

void CPhysicsRopeConstraintControl::CXYZBufferKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Array(XYZBuffer);
}

void CPhysicsRopeConstraintControl::CXYZBufferKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"XYZBuffer", &XYZBuffer);
}

void CPhysicsRopeConstraintControl::TransferFields(Record& record) {
  record.Keys(XYZBufferKeys);
}

void CPhysicsRopeConstraintControl::ForEachPart(Parts& parts) {
  CDataControl::ForEachPart(parts);
  CountValues(parts, GetLongestSize(XYZBufferKeys, &CXYZBufferKey::XYZBuffer));
}

void CPhysicsRopeConstraintControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  DescribeKeys(visitor, u"XYZBuffer Keys", XYZBufferKeys);
}

Result CPhysicsRopeConstraintControl::ApplyControls(Time time) {
  const CXYZBufferKey* key = FindKeyInForce(MapRepeatTime(time), XYZBufferKeys, LastIndex);
  if (!key) return QV_S_OK;
  if (!key->XYZBuffer.empty()) return CurrentNodes.Set(key->XYZBuffer.size(), key->XYZBuffer.data());
  CurrentNodes.Clear();
  return QV_S_OK;
}

Result CPhysicsRopeConstraintControl::ApplyData() {
  auto* rope = GetTargetAs<CRopeConstraint>();
  if (!rope) return Object ? QV_E_BADFORMAT : QV_E_INVALIDARG;
  return CurrentNodes.empty() ? QV_S_OK : rope->LineNodes.Set(CurrentNodes.size(), CurrentNodes.data());
}

Time CPhysicsRopeConstraintControl::GetEndTime() const {
  return GetLastKeyTime(XYZBufferKeys);
}

void CPhysicsRigidStateControl::CStateKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(RigidType);
}

void CPhysicsRigidStateControl::CStateKey::DescribeMembers(CMemberVisitor& visitor) {
  static constexpr std::array stateNames{u"RT_DYNAMIC", u"RT_STATIC", u"RT_KINEMATIC", u"RT_FROZEN"};
  CTimeKey::DescribeMembers(visitor);
  visitor.EnumMember(u"Rigid Type", RigidType, stateNames);
}

void CPhysicsRigidStateControl::TransferFields(Record& record) {
  record.Keys(StateKeys);
}

void CPhysicsRigidStateControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  DescribeKeys(visitor, u"State Keys", StateKeys);
}

Result CPhysicsRigidStateControl::ApplyControls(Time time) {
  if (const CStateKey* key = FindKeyInForce(MapRepeatTime(time), StateKeys, LastIndex))
    CurrentState = key->RigidType;
  return QV_S_OK;
}

Result CPhysicsRigidStateControl::ApplyData() {
  auto* body = GetTargetAs<CPhysicsBody>();
  if (!body) return Object ? QV_E_BADFORMAT : QV_E_INVALIDARG;
  body->RigidState = CurrentState;
  return QV_S_OK;
}

Time CPhysicsRigidStateControl::GetEndTime() const {
  return GetLastKeyTime(StateKeys);
}

}  // namespace QV
