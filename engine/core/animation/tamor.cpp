#include "engine/core/animation/tamor.h"

#include <algorithm>
#include <new>

#include "engine/core/animation/control.h"
#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/records/custom_data.h"

namespace QV {

void CTamor::Transfer(Record& record) {
  CBase::Transfer(record);
  record.Level(Info);
  const bool wide = record.Since(2, 1);
  record.Link(Controls, wide);
  if (!record.Since(1, 1)) return;
  record.Link(SecondControls, wide);
  record.Link(CustomData, wide);
}

void CTamor::ForEachPart(Parts& parts) {
  parts.Own(Controls, Parts::Evaluated);
  parts.Own(SecondControls, Parts::Evaluated);
  parts.Own(CustomData);
}

void CTamor::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CTamor Member");
  visitor.Member(u"Dirty", &Dirty);
  visitor.Member(u"DataUpdateDepth", &DataUpdateDepth.value);
  visitor.Close();
  CBase::DescribeMembers(visitor);
}

CControl* CTamor::GetFirstControl() const {
  return Controls;
}

Result CTamor::CanTake(CControl* control) const {
  if (!control || control->Object || control->HasParentObjects()) return QV_E_INVALIDARG;
  if (control->HasBelow(this)) return QV_E_INVALIDARG;
  while (control->NextControl) control = control->NextControl;
  for (const CControl* other = Controls; other; other = other->NextControl) {
    if (other == control) return QV_E_INVALIDARG;  // the two chains have controls in common
  }
  return QV_S_OK;
}

Result CTamor::AddControl(CControl* control) {
  CControl* last = Controls;
  while (last && last->NextControl) last = last->NextControl;
  if (last) return InsertControlAfter(last, control);
  if (const Result result = CanTake(control); result.Failed()) return result;
  if (const Result result = control->SetTarget(this); result.Failed()) return result;
  Controls = control;
  Modified = true;
  return QV_S_OK;
}

Result CTamor::InsertControlAfter(CControl* existing, CControl* control) {
  if (const Result result = CanTake(control); result.Failed()) return result;
  CControl* place = Controls;
  while (place && place != existing) place = place->NextControl;
  if (!place) return QV_E_INVALIDARG;
  if (const Result result = control->SetTarget(this); result.Failed()) return result;

  CControl* last = control;
  while (last->NextControl) last = last->NextControl;
  if (place->NextControl) last->SetNextControl(place->NextControl);
  place->SetNextControl(control);
  return QV_S_OK;
}

Result CTamor::InsertControlBefore(CControl* existing, CControl* control) {
  if (const Result result = CanTake(control); result.Failed()) return result;
  if (!existing) return QV_E_INVALIDARG;
  CControl* previous = nullptr;
  CControl* place = Controls;
  for (; place && place != existing; place = place->NextControl) previous = place;
  if (!place) return QV_E_BADFORMAT;
  if (previous) return InsertControlAfter(previous, control);

  if (const Result result = control->SetTarget(this); result.Failed()) return result;
  control->SetNextControl(Controls);
  Controls = control;
  Modified = true;
  return QV_S_OK;
}

Result CTamor::UpdateControls(Time time) try {
  for (CControl* control = Controls; control; control = control->NextControl) {
    if (const Result result = control->UpdateControls(time); result.Failed()) return result;
    static_cast<void>(control->ApplyTransform());
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CTamor::ApplyControls(Time time) try {
  for (CControl* control = Controls; control; control = control->NextControl) {
    if (const Result result = control->ApplyControls(time); result.Failed()) return result;
    if (const Result result = control->ApplyData(); result.Failed()) return result;
  }
  for (CControl* control = SecondControls; control; control = control->NextControl) {
    if (const Result result = control->ApplyControls(time); result.Failed()) return result;
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CTamor::CollectDataControlledObjects(std::set<CTamor*>& objects) try {
  DataCollector collector(objects);
  collector.walk.Start(this);
  while (CBase* object = collector.walk.Next()) static_cast<CTamor*>(object)->ListDataControlled(collector);
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

bool CTamor::HasDataControls() const {
  for (const CControl* control = Controls; control; control = control->NextControl) {
    if (control->IsDataControl()) return true;
  }
  return false;
}

void CTamor::ListDataControlled(DataCollector& collector) {
  if (HasDataControls()) collector.Add(*this);
}

Result CTamor::GetDataUpdateDepth(Time time, DepthCounter& depth) {
  return depth.RaiseToKept(*this, DataUpdateDepth, time, [](CTamor& object, Time at, DepthCounter& own) {
    for (CControl* control = object.Controls; control; control = control->NextControl) {
      if (const Result result = control->GetDataUpdateDepth(at, own); result.Failed()) return result;
    }
    return QV_S_OK;
  });
}

Result CTamor::RaiseDataUpdateDepth(Time time, DepthCounter& depth) {
  return depth.RaiseAbove([&](DepthCounter& own) { return GetDataUpdateDepth(time, own); });
}

}  // namespace QV
