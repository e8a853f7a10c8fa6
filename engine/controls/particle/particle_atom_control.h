#pragma once

#include <cstdint>

#include "engine/controls/particle/particle_data_control.h"
#include "engine/controls/particle/particle_dynamics.h"

namespace QV {

// Runs a particle system: each evaluation emits and moves the particles for the time that has passed since
// the last one. Going back in time ends them all.
class CParticleAtomControl
    : public Stored<CParticleAtomControl, CParticleDataControl, "CParticleAtomControl", 2, 0>,
      public CParticleDynamics,
      public CParticleLooks {
 public:
  float AccQuantity = 0;  // the fraction of a particle that is still to be emitted
  int32_t LastIndex = 0;
  Time LastCtrlTime = TIME_ZERO;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Time GetEndTime() const override { return TIME_ZERO; }

  // As many as there is room for. QV_E_INVALIDARG for none, or where the target has no pool.
  Result EmitParticles(uint32_t count);

 private:
  void DescribeLooks(CMemberVisitor& visitor);
  ParticleSimulation SimulationOf(CParticles& system);
  int32_t TakeDueQuantity(float elapsed);
};

}  // namespace QV
