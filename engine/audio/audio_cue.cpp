#include "engine/audio/audio_cue.h"

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CAudioCue::TransferFields(Record& record) {
  record.Link(AudioData);
}

void CAudioCue::ForEachPart(Parts& parts) {
  CAudioCueBase::ForEachPart(parts);
  parts.Own(AudioData, Parts::SharedByCopy);
}

float CAudioCue::GetDurationAt(const CAudioTiming& timing) const {
  const Time margins = SubtractTimes(AddTimes(timing.Padding, timing.Delay), timing.End);
  return AtPace(AudioData ? AudioData->GetClipDuration() : 0, timing) + static_cast<float>(margins);
}

}  // namespace QV
