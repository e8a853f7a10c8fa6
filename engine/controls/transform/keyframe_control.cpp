#include "engine/controls/transform/keyframe_control.h"

#include <new>

#include "engine/controls/transform/keyframe_tracks.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CKeyframeControl::CRtsKey::Transfer(Record& record) {
  CTransitionKey::Transfer(record);
  record.KeyLevel(Info);
  record.Value(static_cast<CRts&>(*this));
}

void CKeyframeControl::CRtsKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"Sign", &Sign);
  visitor.Member(u"Scale", &Scale);
  visitor.Member(u"Stretch", &Stretch);
  visitor.Member(u"Rotate", &Rotate);
  visitor.Member(u"Translate", &Translate);
  CTransitionKey::DescribeMembers(visitor);
}

void CKeyframeControl::TransferFields(Record& record) {
  if (record.Since(3, 0)) {
    record.Keys(RtsKeys);
    record.Keys(StickyKeys);
    return;
  }
  KeyframeTracks tracks(RtsKeys);
  tracks.Transfer(record, GetOldStart(record, *this));
  if (!record.Reading()) return;
  record.Check(tracks.MakeKeys(RtsKeys));

  // Older layouts have transforms as they were made; the engine keeps them as their matrix takes apart.
  if (record.Upgrades(Info)) {
    for (CRts& key : RtsKeys) key = MatrixToRts(RtsToMatrix(key));
  }
  if (!record.Since(2, 4)) BakeFrequency();
}

void CKeyframeControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Open(u"Rts Keys");
  DescribeKeys(visitor, RtsKeys);
  visitor.Close();
  visitor.Member(u"LastStickyIndex", &LastStickyIndex);
  visitor.Open(u"Sticky Keys");
  DescribeKeys(visitor, StickyKeys);
  visitor.Close();
}

[[gnu::flatten]] Result CKeyframeControl::UpdateControls(Time time) {
  if (const Result result = UpdateSubControls(time); result != QV_S_OK) return result;
  if (const Result result = CanEvaluate(); result != QV_S_OK) return result;
  const Time local = MapRepeatTime(time);
  if (RtsKeys.empty()) {
    ResetFromSlaveMode();
  } else {
    new (&Local) CRts(InterpolateKeys(local));  // in place: copying what was just computed stalls
    UpdateWorldParts();
  }
  if (StickyKeys.empty()) Sticky.Enable = false;
  else UpdateSticky(local);
  return QV_S_OK;
}

[[gnu::flatten]] CRts CKeyframeControl::InterpolateKeys(Time time) {
  const auto keys = FindKeysAround(time, RtsKeys, LastIndex);
  return keys ? InterpolateRts(*keys.Previous, *keys.Next, keys.Eased()) : CRts::IDENTITY;
}

// The range runs from the key in force to the next one that switches.
void CKeyframeControl::UpdateSticky(Time time) {
  const auto keys = FindKeysAround(time, StickyKeys, LastStickyIndex);
  const bool isAhead = IsBefore(time, keys.Previous->Time);
  Sticky.Enable = !isAhead && keys.Previous->Enable;
  if (isAhead) return;
  const CStickyKey* next = keys.Previous;
  const CStickyKey* end = StickyKeys.data() + StickyKeys.size();
  while (next != end && next->Enable == keys.Previous->Enable) ++next;
  Sticky.Start = keys.Previous->Time;
  Sticky.End = next == end ? TIME_ENDLESS : next->Time;
}

void CKeyframeControl::BakeFrequency() {
  DivideByFrequency(*this, RtsKeys);
}

size_t CKeyframeControl::OffsetKeyTranslations(const CVector3<float>& offset) {
  for (CRtsKey& key : RtsKeys) key.Translate += offset;
  Modified = true;
  return RtsKeys.size();
}

size_t CKeyframeControl::TransformKeys(const CRts& transform) {
  const CMatrix4 matrix = RtsToMatrix(transform);
  for (CRts& key : RtsKeys) key = MatrixToRts(MatrixMultiply(RtsToMatrix(key), matrix));
  Modified = true;
  return RtsKeys.size();
}

}  // namespace QV
