#include "engine/controls/particle/particle_emit_control.h"

#include <span>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/geometry/particles.h"

namespace QV {

void CEmitSchedule::TransferSchedule(Record& record, int32_t major, int32_t minor) {
  record.Times(Times, major, minor);
  record.List(Emit, 1, [&](Flag& flag) { record.Value(flag.On); });
}

void CParticleEmitControl::TransferFields(Record& record) {
  TransferSchedule(record, 2, 1);
}

void CParticleEmitControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"LastIndex", &LastIndex);
  visitor.TimeMember(u"LastCtrlTime", LastCtrlTime);
  for (uint32_t i = 0; i < Times.size(); ++i) {
    visitor.OpenElement(i);
    visitor.TimeMember(u"Times", Times[i]);
    if (i < Emit.size()) visitor.Member(u"Emit", &Emit[i].On);
    visitor.Close();
  }
}

Result CParticleEmitControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  auto* system = GetTargetAs<CParticles>();
  if (!system) return QV_E_INVALIDARG;
  if (!Times.empty()) LastCtrlTime = ScaleTime(time);
  if (!FindSwitching(MapRepeatTime(time))) {
    system->ResetRuntimeData();
    system->IsEmitting = false;
    return QV_S_FALSE;
  }
  const auto index = static_cast<size_t>(LastIndex);
  system->IsEmitting = index < Emit.size() && Emit[index].On;
  return QV_S_OK;
}

bool CParticleEmitControl::IsDefinedAt(Time time) const {
  return !Times.empty() && !IsBefore(ScaleTime(time), Times.front());
}

int CParticleEmitControl::QueryLatestEvent(Time time, Activity& best) const {
  if (!FindSwitching(ScaleTime(time))) return 0;
  const Time switching = Times[static_cast<size_t>(LastIndex)];
  if (IsBefore(switching, best.Start)) return 0;
  if (IsSameTime(switching, best.Start) && !(Priority > best.Priority)) return 0;
  best = {UnscaleTime(switching), UnscaleTime(switching), Priority};
  return 2;
}

bool CParticleEmitControl::FindSwitching(Time local) const {
  size_t index = 0;
  const KeyMatch match = FindTimeIndex(local, std::span(Times), static_cast<size_t>(LastIndex), index);
  if (match == KeyMatch::NoKeys || match == KeyMatch::BeforeFirst) return false;
  LastIndex = static_cast<int32_t>(index);
  return true;
}

}  // namespace QV
