#pragma once

#include <cstdint>
#include <vector>

#include "engine/controls/particle/particle_data_control.h"
#include "engine/core/animation/key_search.h"

namespace QV {

// When a particle system emits: each flag holds from the time of the same index on.
struct CEmitSchedule {
  struct Flag {  // has an address for the inspector, unlike an element of a vector of bool
    bool On = false;
  };

  std::vector<Time> Times;        // ascending
  std::vector<Flag> Emit;         // one that is missing is off
  mutable int32_t LastIndex = 0;  // where the last search ended
  Time LastCtrlTime = TIME_ZERO;

  // The times were floats before the given version of the level.
  void TransferSchedule(Record& record, int32_t major, int32_t minor);
};

// Switches the emission of a particle system on and off. Ahead of its first time there are no particles.
class CParticleEmitControl
    : public Stored<CParticleEmitControl, CParticleDataControl, "CParticleEmitControl", 2, 1>,
      public CEmitSchedule {
 public:
  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  Result ApplyControls(Time time) override;
  Time GetEndTime() const override { return GetLastKeyTime(Times); }
  bool IsDefinedAt(Time time) const override;
  int QueryLatestEvent(Time time, Activity& best) const override;

 private:
  // Moves LastIndex to the last switching up to a time; false when there is none.
  bool FindSwitching(Time local) const;
};

}  // namespace QV
