#include "engine/controls/transform/look_at_control.h"

#include <utility>

#include "engine/controls/transform/euler_angles.h"
#include "engine/controls/transform/linked_objects.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

void TransferAngles(Record& record, CLookAtControl::CLookKey& key) {
  key.StoredOffset.Transfer(
      record, key.Offset,
      [](const CQuaternion& turn) { return Matrix3ToEulerAngles(turn.ToMatrix3(), EEulerOrder::ZYX); },
      [](const Vector& angles) {
        return QuaternionFromMatrix3(Matrix3FromEulerAngles(EEulerOrder::ZYX, angles));
      });
}

// One limit for all sides, in half turns; none when it is not positive.
void TransferSharedLimit(Record& record, CLookAtControl::CLookKey& key) {
  key.StoredLimit.Transfer(
      record, key.LeftConstriant, [](float angle) { return angle / PI; },
      [](float limit) { return limit > 0 ? limit * PI : TWO_PI; });
  if (record.Reading()) key.RightConstriant = key.UpConstriant = key.DownConstriant = key.LeftConstriant;
}

}  // namespace

void CLookAtControl::CLookKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(LookDir);
  record.Value(UpDir);
  if (record.Since(1, 1)) record.Value(Offset);
  else TransferAngles(record, *this);
  record.Value(Weight);
  if (record.Since(1, 2)) {
    record.Value(LeftConstriant);
    record.Value(RightConstriant);
    record.Value(UpConstriant);
    record.Value(DownConstriant);
  } else if (record.Since(1, 1)) {
    record.Value(LeftConstriant);
    record.Value(UpConstriant);
    record.Skip<float>();
    if (record.Reading()) {
      RightConstriant = LeftConstriant;
      DownConstriant = UpConstriant;
    }
  } else {
    TransferSharedLimit(record, *this);
  }
  record.Link(TargetObject);
  record.Link(RefObject);
}

void CLookAtControl::CLookKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"LookDir", &LookDir);
  visitor.Member(u"UpDir", &UpDir);
  visitor.Member(u"Offset", &Offset);
  visitor.Member(u"Weight", &Weight);
  visitor.Member(u"Left Constriant", &LeftConstriant);
  visitor.Member(u"Right Constriant", &RightConstriant);
  visitor.Member(u"Up Constriant", &UpConstriant);
  visitor.Member(u"Down Constriant", &DownConstriant);
  visitor.ObjectMember(u"RefObject", RefObject);
  visitor.ObjectMember(u"TargetObject", TargetObject);
  CTransitionKey::DescribeMembers(visitor);
}

void CLookAtControl::Transfer(Record& record) {
  // The keys play at their times whatever the Frequency is, but from 2.04 on every load divides them by it.
  const bool hidesFrequency = record.Writing() && Info.Version() >= 204;
  const float frequency = std::exchange(Frequency, hidesFrequency ? 1 : Frequency);
  CRTSControl::Transfer(record);
  if (hidesFrequency) Frequency = frequency;
  KeepCurrentWorld(record);
  record.Level(Info);
  if (!record.Since(2, 1)) return record.Fail(QV_E_VERSION);
  if (!record.Since(2, 4)) return TransferOldKeys(record);
  record.Keys(Keys);
  if (record.Since(2, 5)) record.Value(BasicAxis);
  if (record.Reading()) DivideByFrequency(*this, Keys);
}

void CLookAtControl::TransferOldKeys(Record& record) {
  KeyColumns columns(record, Keys);
  columns.Times(2, 4);
  columns.Records(48, [&record](CLookKey& key) {
    record.Value(key.LookDir);
    record.Value(key.UpDir);
    TransferAngles(record, key);
    record.Skip<float>();
    record.Value(key.Weight);
    TransferSharedLimit(record, key);
    if (!record.Since(2, 3)) return;
    record.Value(key.TransitionType);
    record.Link(key.TargetObject);
    record.Link(key.RefObject);
  });
  if (record.Since(2, 3)) return;
  columns.Links(&CLookKey::TargetObject, record.Since(2, 2));
  columns.Links(&CLookKey::RefObject, record.Since(2, 2));
  columns.Skip<float>();
  columns.Skip<float>();
}

void CLookAtControl::ForEachPart(Parts& parts) {
  CRTSControl::ForEachPart(parts);
  for (CLookKey& key : Keys) {
    parts.Refer(key.TargetObject);
    parts.Refer(key.RefObject);
  }
}

Result CLookAtControl::ResolveOwnNames(NameFinder& finder) {
  for (CLookKey& key : Keys) {
    finder.FindAgain(key.TargetObject);
    finder.FindAgain(key.RefObject);
  }
  return CRTSControl::ResolveOwnNames(finder);
}

void CLookAtControl::DescribeFields(CMemberVisitor& visitor) {
  DescribeKeys(visitor, Keys);
  visitor.Member(u"Basic Axis", &BasicAxis);
}

Result CLookAtControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  const auto getReference = [this](const CLookKey& key) -> CSpatial* {
    const bool leadsBack = !key.RefObject || !Object || key.RefObject->IsBelow(*GetTarget());
    return leadsBack ? nullptr : key.RefObject.Get();
  };
  const Result result = RaiseDepthAboveLinks(time, Keys, &CLookKey::TargetObject, depth);
  return result.Failed() ? result : RaiseDepthAboveLinks(time, Keys, getReference, depth);
}

Result CLookAtControl::UpdateControls(Time time) {
  if (const Result result = UpdateSubControls(time); result != QV_S_OK) return result;
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  ResetFromSlaveMode();
  if (Keys.empty()) return QV_S_FALSE;
  TurnInPlace(*this, AimAt(time));
  return QV_S_OK;
}

CQuaternion CLookAtControl::AimAt(Time time) {
  if (const CLookKey& first = Keys.front(); IsBefore(time, first.Time)) {  // it turns there from time zero on
    const float fraction = time > 0 ? static_cast<float>(time) / static_cast<float>(first.Time) : 0;
    return QuaternionSlerp(CQuaternion::IDENTITY, AimOf(first), EaseByTransitionKey(fraction, first));
  }
  const auto keys = FindKeysAround(time, Keys, lastKey);
  const float weight = keys.Eased();
  const CQuaternion aim = AimOf(*keys.Previous);
  return weight > 0 ? QuaternionSlerp(aim, AimOf(*keys.Next), weight) : aim;
}

CQuaternion CLookAtControl::AimOf(const CLookKey& key) const {
  if (!key.TargetObject) return CQuaternion::IDENTITY;
  Vector direction = key.TargetObject->WorldMatrix.Translation() - WorldMatrix.Translation();
  direction.Normalize();
  if (key.RefObject) return AimWithUp(key, WorldRotate, direction, key.RefObject->WorldRotate.Row(1));
  return AimAboutAxis(key, WorldRotate, direction, BasicAxis);
}

}  // namespace QV
