#pragma once

#include <vector>

#include "engine/audio/audio_cue_base.h"
#include "engine/core/spatial/spatial.h"

namespace QV {

// A place in the scene from which cues and tracks sound. It is no master to them.
class CAudioSource : public Stored<CAudioSource, CSpatial, "CAudioSource", 2, 4> {
 public:
  struct TimePair {
    int32_t First = -1;
    int32_t Second = -1;
    friend bool operator==(TimePair, TimePair) = default;
  };

  std::vector<CPointer<CAudioCueBase>> Cues;
  std::vector<CPointer<CBase>> Banks;  // further objects, kept for the host
  std::vector<TimePair> BankTime;      // one for each
  float Speed = 1;
  float Volume = 1;
  float Pitch = 1;
  bool Mute = false;
  uint32_t MaxProcess = 1;
  uint32_t VolumeChannel = 0;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;
  Result ComputeBoundingBox() override { return QV_S_OK; }

  // Takes a cue that no track holds.
  Result AddCue(CAudioCueBase* cue);
};

}  // namespace QV
