#include "engine/core/animation/control.h"

#include <algorithm>
#include <array>
#include <new>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CControl::TransferFields(Record& record) {
  record.Value(Repeat);
  if (record.Since(2, 1)) {
    record.Value(Priority);
    record.Value(Weight);
  } else {
    // Three old values. The levels of derived controls still find the first two here.
    record.Value(Weight);
    record.Value(Priority);
    record.Skip<float>();
    record.Later([this](const CLoadContext&) {
      Weight = 1;
      Priority = 0;
      return QV_S_OK;
    });
  }
  record.Value(Frequency);
  record.Value(Active);
  TransferTarget(record, record.Since(2, 2));
  record.Link(NextControl, record.Since(2, 2));
  if (record.Since(2, 4)) record.Links(ParentObject);
  else if (record.Since(2, 3)) record.Skip<int32_t>();
  if (record.Reading()) ParentObject.clear();  // the list controls enter themselves again
}

void CControl::TransferTarget(Record& record, bool wide) {
  record.Link(Object, wide);
}

void CControl::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(NextControl, Parts::Unowned | Parts::Chained | Parts::Evaluated);
  parts.Owner(Object);
  parts.Owner(ParentObject);
}

void CControl::DescribeFields(CMemberVisitor& visitor) {
  static constexpr std::array repeatNames{u"RT_CLAMP", u"RT_WRAP", u"RT_CYCLE"};
  visitor.EnumMember(u"Repeat", Repeat, repeatNames);
  visitor.ObjectMember(u"Object", GetStoredTarget());
  visitor.Member(u"Frequency", &Frequency);
  visitor.Member(u"Weight", &Weight);
  visitor.Member(u"Priority", &Priority);
  visitor.Member(u"Active", &Active);
  if constexpr (!OLDER_REVISION) {
    for (const CLink<CControl>& parent : ParentObject) visitor.ObjectMember(u"ParentObject", parent);
  }
}

Result CControl::AddParentObject(CControl* parent) try {
  if (std::ranges::find(ParentObject, parent, &CLink<CControl>::Get) != ParentObject.end())
    return QV_E_BADFORMAT;
  if (ParentObject.size() == MOST_PARENTS) return QV_E_OUTOFRANGE;
  ParentObject.push_back(parent);
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CControl::RemoveParentObject(CControl* parent) {
  const auto entry = std::ranges::find(ParentObject, parent, &CLink<CControl>::Get);
  if (entry == ParentObject.end()) return QV_E_BADFORMAT;
  ParentObject.erase(entry);
  Modified = true;
  return QV_S_OK;
}

Result CControl::SetTarget(CTamor* object) try {
  if (object == Object) return QV_S_FALSE;
  if (object && Object) return QV_E_BADFORMAT;
  const auto isBoundElsewhere = [object](const CLink<CControl>& parent) {
    return parent && parent->Object && parent->Object != object;
  };
  if (std::ranges::any_of(ParentObject, isBoundElsewhere)) return QV_S_FALSE;
  Object = object;
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CControl::Assign(CControl& target, ReleaseList& released, const std::function<void()>& assignment) {
  const Result result = CTamor::Assign(target, released, assignment);
  for (CControl* control = target.NextControl; control; control = control->NextControl) {
    if (!control->Object) static_cast<void>(control->SetTarget(target.Object));
  }
  return result;
}

void CControl::CollectActiveStarts(Time time, Time duration, std::vector<ActiveStart>& starts) const {
  constexpr float range = 200;
  const Time start = ScaleTime(time);
  const Time end = GetEndTime();
  if (start >= 0 && (OLDER_REVISION ? !IsBefore(end, start) : start < end))
    starts.push_back({time, Priority, range});
  else if (start < 0 && AddTimes(start, ScaleTime(duration)) > 0)
    starts.push_back({UnscaleTime(0), Priority, range});
}

int CControl::QueryLatestEvent(Time time, Activity& best) const {
  if (!Active || IsBefore(time, best.Start) || !(best.Priority < Priority)) return 0;
  best = {time, time, Priority};
  return 2;
}

Time CControl::UnscaleTime(Time time) const {
  return ToTime(static_cast<float>(time) / Frequency);
}

Time CControl::MapRepeatTime(Time time, Time length, int32_t& cycle) const {
  cycle = 0;
  const Time local = ScaleTime(time);
  if (Repeat == ERepeatType::RT_CLAMP || local <= 0) return local;
  if (length <= 0) return 0;
  const float passes = static_cast<float>(local) / static_cast<float>(length);
  cycle = static_cast<int32_t>(ClampToInt32(OLDER_REVISION ? passes : static_cast<double>(local) / length));
  const float fraction = passes - static_cast<float>(cycle);
  const Time within = ToTime(static_cast<float>(length) * fraction);
  return Repeat != ERepeatType::RT_WRAP && cycle % 2 == 1 ? length - within : within;
}

Result CControl::ApplySubControls(Time time) {
  if (const Result result = CTamor::ApplyControls(time); result.Failed()) return result;
  return Active ? QV_S_OK : QV_S_FALSE;
}

}  // namespace QV
