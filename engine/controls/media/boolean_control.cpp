#include "engine/controls/media/boolean_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/core/spatial/spatial.h"

namespace QV {

void CBooleanControl::TransferFields(Record& record) {
  if (!record.Since(2, 1)) return record.Fail(QV_E_VERSION);
  if (record.Since(2, 4)) {
    record.Keys(Keys);
  } else {
    KeyColumns columns(record, Keys);
    columns.Times(2, 2);
    columns.Records(1, [&record](CBoolKey& key) { record.Value(key.Boolean); });
  }
  if (record.Since(2, 3)) record.Value(ReferenceParent);
}

void CBooleanControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.Member(u"ReferenceParent", &ReferenceParent);
  for (uint32_t index = 0; index < Keys.size(); ++index) {
    visitor.OpenElement(index);
    visitor.TimeMember(u"ShareTime", Keys[index].Time);
    visitor.Member(u"ActiveKeys", &Keys[index].Boolean);
    visitor.Close();
  }
}

Result CBooleanControl::ApplyControls(Time time) {
  if (const Result result = ApplySubControls(time); result != QV_S_OK) return result;
  const CBoolKey* key = FindKeyInForce(MapRepeatTime(time), Keys, LastIndex);
  if (!key && !ReferenceParent) return QV_S_FALSE;
  auto* object = GetTargetAs<CSpatial>();
  if (!object) return QV_E_INVALIDARG;
  const CSpatial* parent = ReferenceParent ? object->Parent.Get() : nullptr;
  object->Active = (!key || key->Boolean) && (!parent || parent->Active);
  return QV_S_OK;
}

Result CBooleanControl::GetDataUpdateDepth(Time time, DepthCounter& depth) {
  const auto* object = GetTargetAs<CSpatial>();
  if (!Active || !ReferenceParent || !object || !object->Parent) return QV_S_FALSE;
  return object->Parent->RaiseDataUpdateDepth(time, depth);
}

int CBooleanControl::QueryLatestEvent(Time time, Activity& best) const {
  const CBoolKey* key = FindKeyInForce(time, Keys, LastIndex);
  return !key || IsBefore(time, key->Time) ? 0 : OfferKeyEvent(key->Time, Priority, best);
}

}  // namespace QV
