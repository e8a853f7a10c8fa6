#include "engine/controls/particle/particle_control.h"

#include "engine/core/record.h"

namespace QV {

void CParticleControl::TransferFields(Record& record) {
  if (!record.Since(2, 0)) record.Skip<int32_t>();
  TransferForcesAndEmitter(record);
  record.Value(Size1);
  record.Value(Size2);
  record.Value(Color1);
  record.Value(Color2);
  TransferRanges(record);
  if (record.Since(2, 1)) TransferSchedule(record, 2, 2);
  else if (record.Reading()) TakeOldSchedule();
}

// Up to version 2.00 the emission had the start and the end of the control, which Weight and Priority hold
// while such a record is read. One that repeated never ended.
void CParticleControl::TakeOldSchedule() {
  Times.push_back(ToTime(Weight));
  Emit.push_back({true});
  if (Repeat == ERepeatType::RT_CLAMP) {
    Times.push_back(ToTime(Priority));
    Emit.push_back({false});
  }
  Repeat = ERepeatType::RT_CLAMP;
}

void CParticleControl::ApplyFrequencyToTimes() {
  for (Time& time : Times) time = UnscaleTime(time);
  Frequency = 1;
}

}  // namespace QV
