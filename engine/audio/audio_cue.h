#pragma once

#include "engine/audio/audio_cue_base.h"
#include "engine/audio/audio_data.h"

namespace QV {

// Plays one clip.
class CAudioCue : public Stored<CAudioCue, CAudioCueBase, "CAudioCue", 2, 2> {
 public:
  CPointer<CAudioData> AudioData;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;

  float GetOwnDuration() const override { return GetDurationAt(ComposeTimingUntil(MasterCue)); }
  float GetDuration() const override { return GetDurationAt(ComposeTiming()); }

 private:
  float GetDurationAt(const CAudioTiming& timing) const;
};

}  // namespace QV
