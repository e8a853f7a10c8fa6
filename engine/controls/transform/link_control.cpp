#include "engine/controls/transform/link_control.h"

#include "engine/controls/transform/linked_objects.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CLinkControl::CLinkKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Link(LinkObject);
  record.Value(Adjust);
  record.Value(Inherited);
}

void CLinkControl::CLinkKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.ObjectMember(u"LinkObject", LinkObject);
  visitor.Member(u"Adjust", &Adjust);
  visitor.Member(u"Inherited", &Inherited);
}

void CLinkControl::TransferFields(Record& record) {
  KeepCurrentWorld(record);
  if (record.Since(2, 8)) record.Keys(Keys);
  else TransferColumns(record);
  if (record.Since(2, 7)) record.Value(ShareRatio);
}

void CLinkControl::TransferColumns(Record& record) {
  KeyColumns columns(record, Keys);
  if (record.Since(2, 6)) {
    columns.Value(&CLinkKey::Adjust);
  } else {
    columns.Converted(
        [](const CLinkKey& key) { return key.StoredAdjust.Of(key.Adjust, RtsToMatrix, MatrixToRts); },
        [](CLinkKey& key, const CMatrix4& matrix) {
          key.StoredAdjust.Keep(matrix);
          key.Adjust = MatrixToRts(matrix);
        });
  }
  columns.Links(&CLinkKey::LinkObject, record.Since(2, 4));
  columns.Times(2, 6);
  if (record.Since(2, 6)) return columns.Value(&CLinkKey::Inherited);

  // Then there was a flag for the scale alone.
  if (record.Since(2, 3)) {
    columns.Converted([](const CLinkKey& key) { return uint8_t{key.Inherited != 0}; },
                      [](CLinkKey& key, uint8_t flag) { key.Inherited = flag ? OWN_SCALE : 0; });
  } else if (record.Reading() && !record.Since(2, 0)) {
    for (CLinkKey& key : Keys) key.Inherited = 0;
  }
  if (!record.Since(2, 1)) return;
  columns.Skip<int32_t>();
  columns.Skip<CMatrix4>();
}

void CLinkControl::ForEachPart(Parts& parts) {
  CRTSControl::ForEachPart(parts);
  for (CLinkKey& key : Keys) parts.Refer(key.LinkObject);
}

// The adjustments hold for the linked objects alone.
Result CLinkControl::ResolveOwnNames(NameFinder& finder) {
  return Keys.empty() ? CRTSControl::ResolveOwnNames(finder) : QV_E_NOTSUPPORTED;
}

void CLinkControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &Last.LastIndex);
  visitor.ObjectMember(u"LastLinkObject", Last.LastLinkObject);
  visitor.Member(u"ShareRatio", &ShareRatio);
  DescribeKeys(visitor, Keys);
}

size_t CLinkControl::FindKey(Time time) const {
  size_t index = 0;
  FindTimeIndex(time, std::span(Keys), static_cast<size_t>(Last.LastIndex), index);
  return index;
}

Result CLinkControl::UpdateControls(Time time) {
  if (const Result result = UpdateSubControls(time); result != QV_S_OK) return result;
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  if (!IsDefinedAt(time)) {
    Last = Evaluation{-1, GetTarget()->Parent};
    ResetFromSlaveMode();
    return QV_S_FALSE;
  }
  const size_t index = FindKey(time);
  Last = Evaluation{static_cast<int32_t>(index), Keys[index].LinkObject};
  Follow(Keys[index]);
  UpdateLocal();
  return QV_S_OK;
}

void CLinkControl::Follow(const CLinkKey& key) {
  static_cast<CWorldParts&>(*this) = RtsToWorldParts(GetStart());
  ComposeWorldWithParent(*this, RtsToWorldParts(key.Adjust), 0);
  if (!key.LinkObject) return;
  CWorldParts parent = *key.LinkObject;
  const CVector3<float> place = DivideVector3(parent.WorldMatrix.Translation(), ShareRatio);
  if (key.Inherited == OWN_SCALE) {
    parent.WorldMatrix = CMatrix4::IDENTITY;
    Matrix4SetRotation3(parent.WorldMatrix, parent.WorldRotate);
  }
  parent.WorldMatrix.SetTranslation(place);
  ComposeWorldWithParent(*this, parent, key.Inherited);
}

int CLinkControl::QueryLatestEvent(Time time, Activity& best) const {
  if (!IsDefinedAt(time)) return 0;
  const Time start = Keys[FindKey(time)].Time;
  if (IsBefore(start, best.Start) || (IsSameTime(start, best.Start) && Priority <= best.Priority)) return 0;
  best.Start = UnscaleTime(start);
  best.Priority = Priority;
  return 2;
}

void CLinkControl::CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const {
  if (!IsDefinedAt(time)) return;
  const Time end = AddTimes(time, duration);
  for (size_t index = FindKey(time); index < Keys.size() && IsBefore(Keys[index].Time, end); ++index) {
    if (IsBefore(time, Keys[index].Time)) starts.push_back({Keys[index].Time, Priority, 200});
  }
}

Result CLinkControl::RaiseLinkedDataUpdateDepth(Time time, DepthCounter& depth) {
  return IsDefinedAt(time) ? RaiseDepthAboveLinks(time, Keys, &CLinkKey::LinkObject, depth) : QV_S_OK;
}

}  // namespace QV
