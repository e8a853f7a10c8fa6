#include "engine/controls/particle/particle_atom_control.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CParticleAtomControl::TransferFields(Record& record) {
  if (!record.Since(2, 0)) record.Skip<int32_t>();
  TransferForcesAndEmitter(record);
  TransferRanges(record);
  record.Array(SizeKey);
  record.Array(ColorKey);
  record.Array(PosRateKey);
}

void CParticleAtomControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Gravity", &Gravity);
  visitor.Member(u"GravityDir", &GravityDir);
  visitor.Member(u"Wind", &Wind);
  visitor.Member(u"WindDir", &WindDir);
  visitor.Member(u"EmitRate", &EmitRate);
  visitor.Member(u"EmitterPos", &EmitterPos);
  visitor.Member(u"EmitterSize", &EmitterSize);
  visitor.Member(u"MaxSpeed", &MaxSpeed);
  visitor.Member(u"MinSpeed", &MinSpeed);
  visitor.Member(u"DirRandomness", &DirRandomness);
  visitor.Member(u"MaxLife", &MaxLife);
  visitor.Member(u"MinLife", &MinLife);
  visitor.Member(u"MaxAngle", &MaxAngle);
  visitor.Member(u"MinAngle", &MinAngle);
  visitor.Member(u"StartAngle", &StartAngle);
  visitor.Member(u"AccQuantity", &AccQuantity);
  visitor.TimeMember(u"LastCtrlTime", LastCtrlTime);
  visitor.Member(u"LastIndex", &LastIndex);
  DescribeLooks(visitor);
}

void CParticleAtomControl::DescribeLooks(CMemberVisitor& visitor) {
  visitor.Open(u"Keys");
  for (uint32_t i = 0; i < SizeKey.size(); ++i) {
    visitor.OpenElement(i);
    visitor.Member(u"SizeKey", &SizeKey[i]);
    if (i < ColorKey.size()) visitor.Member(u"ColorKey", &ColorKey[i]);
    if (i < PosRateKey.size()) visitor.Member(u"PosRateKey", &PosRateKey[i]);
    visitor.Close();
  }
  visitor.Close();
}

Result CParticleAtomControl::ApplyControls(Time time) {
  if (!Active) return QV_S_FALSE;
  auto* system = GetTargetAs<CParticles>();
  if (!system) return QV_E_INVALIDARG;
  if (const Result result = system->MakePool(); result.Failed()) return result;
  system->EmitterWorldPos = EmitterPos + system->WorldMatrix.Translation();

  const Time now = ScaleTime(time);
  const Time passed = SubtractTimes(now, std::exchange(LastCtrlTime, now));
  if (passed < 0) system->ResetRuntimeData();
  const auto elapsed = static_cast<float>(std::max(passed, TIME_ZERO));

  if (system->IsEmitting) {
    const int64_t room = int64_t{system->GetMaxQuantity()} - system->LiveQuantity;
    const int64_t count = std::min<int64_t>(TakeDueQuantity(elapsed), room);
    if (count > 0) static_cast<void>(EmitParticles(static_cast<uint32_t>(count)));
  }
  system->LiveQuantity = SimulationOf(*system).Advance(elapsed);
  return QV_S_OK;
}

Result CParticleAtomControl::EmitParticles(uint32_t count) {
  auto* system = GetTargetAs<CParticles>();
  if (!system) return QV_E_BADFORMAT;
  if (const Result result = system->MakePool(); result.Failed()) return result;
  const ParticleSimulation simulation = SimulationOf(*system);
  if (count == 0 || simulation.Particles.empty()) return QV_E_INVALIDARG;
  simulation.Emit(count, system->WorldRotate, system->WorldMatrix);
  return QV_S_OK;
}

ParticleSimulation CParticleAtomControl::SimulationOf(CParticles& system) {
  const size_t count = std::min(system.Particles.size(), system.WorldXYZ.size());
  if (count == 0) return {*this, *this, Random, {}, {}};
  return {*this, *this, Random, {system.Particles.data(), count}, {system.WorldXYZ.data(), count}};
}

int32_t CParticleAtomControl::TakeDueQuantity(float elapsed) {
  if (!(EmitRate > 0)) return 0;
  float whole = 0;
  const float fraction = std::modf(elapsed * EmitRate + AccQuantity, &whole);
  AccQuantity = std::isnan(fraction) ? 0 : fraction;
  return static_cast<int32_t>(ClampToInt32(whole));
}

}  // namespace QV
