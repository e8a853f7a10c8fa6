#pragma once

#include "engine/core/animation/data_control.h"
#include "engine/core/math/random.h"

namespace QV {

// The base of the controls of a particle system. They change their target while they are evaluated, and have
// nothing left to write afterwards.
class CParticleDataControl : public Stored<CParticleDataControl, CDataControl, "CParticleDataControl", 2, 0> {
 public:
  // Each control has a seed of its own, a copy too; give it one to repeat a run.
  CRandom Random{static_cast<uint32_t>(KestID) * 2654435761u};

  CParticleDataControl() = default;
  CParticleDataControl(const CParticleDataControl& other) : Stored(other) {}
  CParticleDataControl& operator=(const CParticleDataControl& other) {
    Stored::operator=(other);
    return *this;
  }

  void TransferFields(Record&) override {}

  // QV_E_INVALIDARG for what is no particle system.
  Result SetTarget(CTamor* object) override;
  Result ApplyData() override { return QV_S_FALSE; }
};

}  // namespace QV
