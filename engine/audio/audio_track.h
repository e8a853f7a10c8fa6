#pragma once

#include <vector>

#include "engine/audio/audio_cue_base.h"

namespace QV {

// Cues and other tracks on one timeline, played Loop times. It is the master of each.
class CAudioTrack : public Stored<CAudioTrack, CAudioCueBase, "CAudioTrack", 2, 1> {
 public:
  uint32_t Loop = 1;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;

  // The cues move to the target.
  Result AssignTo(CBase* target, ReleaseList& released) override;

  // In the order of their composed starts.
  const std::vector<CPointer<CAudioCueBase>>& GetCues() const { return cues; }

  // Takes a cue that has no master. It goes before one with the same start, or in its place. To move a cue,
  // remove it first and add it again.
  Result AddCue(CAudioCueBase* cue, bool replace);
  Result RemoveCue(CAudioCueBase* cue);

  float GetOwnDuration() const override;
  float GetDuration() const override;
  CAudioTiming ComposeTimingUntil(const CAudioCueBase* stop) const override;

 protected:
  void FinishClone(const CBase& source, const PointerMap& map) override {
    Stored::FinishClone(source, map);
    AdoptCues();
  }

 private:
  void AdoptCues();
  void Dismiss(CAudioCueBase& cue) const;
  float GetPaddedLength() const;

  std::vector<CPointer<CAudioCueBase>> cues;
};

}  // namespace QV
