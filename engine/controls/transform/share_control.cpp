#include "engine/controls/transform/share_control.h"

#include <array>

#include "engine/controls/keys.h"
#include "engine/controls/transform/euler_angles.h"
#include "engine/controls/transform/linked_objects.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

void TransferPart(Record& record, CShareControl::CPart& part) {
  record.Value(part.Active);
  record.Value(part.Weight);
}

// In the oldest records a flag takes four bytes.
void TransferWidePart(Record& record, CShareControl::CPart& part) {
  int32_t active = part.Active;
  record.Value(active);
  part.Active = active != 0;
  record.Value(part.Weight);
}

// The part of a rotation that turns about an axis.
CQuaternion TwistOf(const CQuaternion& rotation, ETwistAxis axis) {
  const auto angles = [&](EEulerOrder order) { return Matrix3ToEulerAngles(rotation.ToMatrix3(), order); };
  if (axis == ETwistAxis::AxisY)
    return CQuaternion::MakeRotationAxis(Vector::UNIT_Y, angles(EEulerOrder::YZX).y);
  if (axis == ETwistAxis::AxisZ)
    return CQuaternion::MakeRotationAxis(Vector::UNIT_Z, angles(EEulerOrder::ZXY).z);
  return CQuaternion::MakeRotationAxis(Vector::UNIT_X, angles(EEulerOrder::XYZ).x);
}

// The twists and the swings of several rotations, each weighted.
struct RotationSum {
  CQuaternion Twist, Swing;

  void Add(const CQuaternion& rotation, const CShareControl::CShare& share) {
    const CQuaternion twist = TwistOf(rotation, share.AxisType);
    const CQuaternion swing = MultiplyQuaternion(rotation, ConjugateQuaternion(twist));
    Twist = MultiplyQuaternion(QuaternionSlerp(CQuaternion::IDENTITY, twist, share.RY.Weight), Twist);
    Swing = MultiplyQuaternion(QuaternionSlerp(CQuaternion::IDENTITY, swing, share.RXZ.Weight), Swing);
  }
};

}  // namespace

void CShareControl::TransferFields(Record& record) {
  if (record.Since(2, 5)) {
    record.List(Shares, 42, [&record](CShare& share) {
      for (CPart* part : {&share.RXZ, &share.RY, &share.S, &share.TX, &share.TY, &share.TZ})
        TransferPart(record, *part);
      record.Value(share.AxisType);
      record.Link(share.Reference);
    });
  } else {
    TransferOldShares(record);
  }
  if (record.Since(2, 1)) {
    record.Value(SOffset);
    record.Value(ROffset);
    record.Value(TOffset);
  }
  if (record.Since(2, 6)) record.Value(OffsetMode);
}

// The references had a list of their own, and one part stood for the translation along all three axes.
void CShareControl::TransferOldShares(Record& record) {
  KeyColumns columns(record, Shares);
  columns.Links(&CShare::Reference, record.Since(2, 2));
  const bool wide = !record.Since(2, 3);
  columns.Records(wide ? 40 : 28, [&record, wide](CShare& share) {
    record.Skip<int32_t>();
    if (wide) {
      for (CPart* part : {&share.RY, &share.RXZ, &share.TX, &share.S}) TransferWidePart(record, *part);
    } else {
      for (CPart* part : {&share.RXZ, &share.RY, &share.S, &share.TX}) TransferPart(record, *part);
    }
    if (record.Reading()) share.TY = share.TZ = share.TX;
    record.Value(share.AxisType);
  });
}

void CShareControl::ForEachPart(Parts& parts) {
  CRTSControl::ForEachPart(parts);
  for (CShare& share : Shares) parts.Refer(share.Reference);
}

Result CShareControl::ResolveOwnNames(NameFinder& finder) {
  for (CShare& share : Shares) finder.FindAgain(share.Reference);
  return CRTSControl::ResolveOwnNames(finder);
}

void CShareControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array axisNames{u"AxisX", u"AxisY", u"AxisZ"};
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Member(u"SOffset", &SOffset);
  visitor.Member(u"ROffset", &ROffset);
  visitor.Member(u"TOffset", &TOffset);
  visitor.Member(u"OffsetMode", &OffsetMode);
  for (uint32_t index = 0; index < Shares.size(); ++index) {
    CShare& share = Shares[index];
    visitor.OpenElement(index);
    visitor.Member(u"RY.Active", &share.RY.Active);
    visitor.Member(u"RY.Weight", &share.RY.Weight);
    visitor.Member(u"RXZ.Active", &share.RXZ.Active);
    visitor.Member(u"RXZ.Weight", &share.RXZ.Weight);
    visitor.Member(u"TX.Active", &share.TX.Active);
    visitor.Member(u"TX.Weight", &share.TX.Weight);
    visitor.Member(u"TY.Active", &share.TY.Active);
    visitor.Member(u"TY.Weight", &share.TY.Weight);
    visitor.Member(u"TZ.Active", &share.TZ.Active);
    visitor.Member(u"TZ.Weight", &share.TZ.Weight);
    visitor.Member(u"S.Active", &share.S.Active);
    visitor.Member(u"S.Weight", &share.S.Weight);
    visitor.EnumMember(u"AxisType", share.AxisType, axisNames);
    visitor.ObjectMember(u"Reference", share.Reference);
    visitor.Close();
  }
}

Result CShareControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  for (const CShare& share : Shares) {
    if (!share.Reference) continue;
    const Result result = share.Reference->RaiseDataUpdateDepthWithParent(time, depth);
    if (result.Failed()) return result;
  }
  return QV_S_OK;
}

Result CShareControl::UpdateControls(Time) {
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  Local = SumShares(GetTarget()->Basis);
  Local.Scale = {Local.Scale.x * SOffset.x, Local.Scale.y * SOffset.y, Local.Scale.z * SOffset.z};
  Local.Rotate = MultiplyQuaternion(Local.Rotate, QuaternionFromEulerAngles(ROffset));
  Local.Translate += TOffset;
  UpdateWorldParts();
  return QV_S_OK;
}

CRts CShareControl::SumShares(const CRts& basis) const {
  RotationSum rotations;
  Vector scale, translation;
  bool hasScale = false, hasTranslation = false, hasRotation = false;
  for (const CShare& share : Shares) {
    const CRts& source = share.Reference ? share.Reference->Local : basis;
    if (share.S.Active) scale += source.Scale * share.S.Weight;
    if (share.TX.Active) translation.x += source.Translate.x * share.TX.Weight;
    if (share.TY.Active) translation.y += source.Translate.y * share.TY.Weight;
    if (share.TZ.Active) translation.z += source.Translate.z * share.TZ.Weight;
    hasScale |= share.S.Active;
    hasTranslation |= share.TX.Active || share.TY.Active || share.TZ.Active;
    if (!share.RY.Active && !share.RXZ.Active) continue;
    hasRotation = true;
    const CQuaternion& rest = share.Reference ? share.Reference->Basis.Rotate : basis.Rotate;
    rotations.Add(OffsetMode ? MultiplyQuaternion(ConjugateQuaternion(rest), source.Rotate) : source.Rotate,
                  share);
  }

  CRts sum = basis;
  if (hasScale) sum.Scale = scale;
  if (hasTranslation) sum.Translate = translation;
  if (hasRotation) {
    const CQuaternion rotation = MultiplyQuaternion(rotations.Swing, rotations.Twist);
    sum.Rotate = OffsetMode ? MultiplyQuaternion(basis.Rotate, rotation) : rotation;
  }
  return sum;
}

}  // namespace QV
