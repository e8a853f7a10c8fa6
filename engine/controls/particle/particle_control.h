#pragma once

#include "engine/controls/particle/particle_dynamics.h"
#include "engine/controls/particle/particle_emit_control.h"

namespace QV {

// The schedule and the dynamics of a particle system in one, as old content has them. It is kept as it is
// stored but can't be played: QV_E_NOTSUPPORTED, which ends the evaluation of its target.
class CParticleControl : public Stored<CParticleControl, CParticleDataControl, "CParticleControl", 2, 2>,
                         public CParticleDynamics,
                         public CEmitSchedule {
 public:
  CVector3<float> Size1{1, 1, 0};
  CVector3<float> Size2{1, 1, 0};
  CColor Color1 = CColor::WHITE;
  CColor Color2{0, 0, 0, 1};

  void TransferFields(Record& record) override;

  Result ApplyControls(Time) override { return QV_E_NOTSUPPORTED; }
  Time GetEndTime() const override { return GetLastKeyTime(Times); }

  // Moves the times to where they play, and leaves a Frequency of 1.
  virtual void ApplyFrequencyToTimes();

 private:
  void TakeOldSchedule();
};

}  // namespace QV
