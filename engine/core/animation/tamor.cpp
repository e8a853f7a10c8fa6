#include "engine/core/animation/tamor.h"

#include <algorithm>
#include <new>
#include <utility>

#include "engine/core/animation/control.h"
#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/core/records/custom_data.h"

namespace QV {
namespace {

bool AreFree(const CControl* chain) {
  for (const CControl* control = chain; control; control = control->NextControl) {
    if (control->Object || control->HasParentObjects()) return false;
  }
  return chain != nullptr;
}

}  // namespace

void CTamor::TransferFields(Record& record) {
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

void CTamor::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Dirty", &Dirty);
  visitor.Member(u"DataUpdateDepth", &DataUpdateDepth);
}

CControl* CTamor::GetFirstControl() const {
  return Controls;
}

Result CTamor::AddControl(CControl* control) {
  CControl* last = Controls;
  while (last && last->NextControl) last = last->NextControl;
  return TakeControls(last, control);
}

Result CTamor::InsertControlAfter(CControl* existing, CControl* control) {
  CControl* place = Controls;
  while (place && place != existing) place = place->NextControl;
  return place ? TakeControls(place, control) : QV_E_INVALIDARG;
}

Result CTamor::InsertControlBefore(CControl* existing, CControl* control) {
  if (!existing || !AreFree(control)) return QV_E_INVALIDARG;
  CControl* previous = nullptr;
  CControl* place = Controls;
  for (; place && place != existing; place = place->NextControl) previous = place;
  return place ? TakeControls(previous, control) : QV_E_BADFORMAT;
}

Result CTamor::TakeControls(CControl* previous, CControl* first) {
  if (!AreFree(first)) return QV_E_INVALIDARG;
  CTamor& holder = previous ? *previous : *this;
  CPointer<CControl>& link = previous ? previous->NextControl : Controls;
  CControl* last = first;
  while (last->NextControl) last = last->NextControl;
  if (last->Admit(link).Failed() || holder.Admit(first).Failed()) return QV_E_INVALIDARG;

  for (CControl* control = first; control; control = control->NextControl) {
    const Result result = control->SetTarget(this);
    if (result.Ok()) continue;
    for (; first != control; first = first->NextControl) static_cast<void>(first->SetTarget(nullptr));
    return result;
  }
  last->NextControl = std::exchange(link, first);
  holder.Modified = true;
  return QV_S_OK;
}

Result CTamor::UpdateControls(Time time) try {
  return MoveByControls(Controls, time);
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CTamor::ApplyControls(Time time) {
  return ApplyControlsAt(time, time);
}

Result CTamor::ApplyControlsAt(Time time, Time ownTime) try {
  BeginFrame(IsBefore(time, std::exchange(lastTime, time)));
  for (CControl* control = Controls; control; control = control->NextControl) {
    if (const Result result = control->ApplyControls(ownTime); result.Failed()) return result;
    if (const Result result = control->ApplyData(); result.Failed()) return result;
  }
  for (CControl* control = SecondControls; control; control = control->NextControl) {
    if (const Result result = control->ApplyControls(ownTime); result.Failed()) return result;
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CTamor::CollectDataControlledObjects(std::set<CTamor*>& objects) try {
  DataCollector collector;
  collector.Collect(*this);
  objects.insert(collector.order.begin(), collector.order.end());
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CTamor::CollectDataControlledObjects(std::vector<CTamor*>& objects) try {
  std::set<CTamor*> known(objects.begin(), objects.end());
  return CollectDataControlledObjects(objects, known);
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CTamor::CollectDataControlledObjects(std::vector<CTamor*>& objects, std::set<CTamor*>& known) try {
  DataCollector collector;
  collector.Collect(*this);
  std::ranges::copy_if(collector.order, std::back_inserter(objects),
                       [&known](CTamor* object) { return known.insert(object).second; });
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

uint64_t CTamor::SumDataControls() const {
  uint64_t sum = 0;
  for (const CControl* control : {Controls.Get(), SecondControls.Get()}) {
    for (; control; control = control->NextControl) {
      if (control->IsDataControl()) sum += control->SumSources();
    }
  }
  return sum;
}

void CTamor::BeginFrame(bool isEarlier) {
  if (!Own) return;
  if (HasDataControls()) Own->BeginFrame(*this, isEarlier);
  else Own.Drop();  // what they showed stays
}

void CTamor::NoteDataControls() {
  const uint64_t present = SumDataControls();
  if (present == knownControls) return;
  const uint64_t known = std::exchange(knownControls.value, present);
  const bool onlyGainsClips = present > known && static_cast<uint32_t>(present - known) == 0;
  if (known == 0 || onlyGainsClips) return;
  lastTime = std::numeric_limits<Time>::max();  // the next frame begins as at an earlier time
  ForgetControls();
}

// The clone shows what its source does, by controls of its own.
void CTamor::FinishClone(const CBase& source, const PointerMap&) {
  const auto& original = static_cast<const CTamor&>(source);
  knownControls = original.knownControls;  // a change that the source hasn't noticed yet is one here, too
  if (knownControls == original.SumDataControls()) knownControls = SumDataControls();
  Own = original.Own;
}

void CTamor::ListDataControlled(DataCollector& collector) {
  NoteDataControls();
  if (HasDataControls()) collector.Add(*this);
  else Own.Drop();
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
