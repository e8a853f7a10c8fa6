#pragma once

#include <vector>

#include "engine/core/animation/tamor.h"

namespace QV {

// When and how a cue sounds once the tracks above it have had their say.
struct CAudioTiming {
  Time Start = 0;
  Time Delay = 0;
  float Volume = 1;
  float Speed = 1;
  float Pitch = 1;
  Time Begin = 0;
  Time End = 0;
  Time Intro = 0;
  Time Fade = 0;
  Time Padding = 0;
  float Priority = 0;
  int32_t Loop = 1;
};

// A piece of sound on a timeline: a cue, or a track of them. Its times count within its master, the track
// that holds it, and both speed and pitch make them pass faster.
class CAudioCueBase : public Stored<CAudioCueBase, CTamor, "CAudioCueBase", 2, 3> {
 public:
  Time StartTime = 0;
  Time BeginTime = 0;
  Time EndTime = 0;
  Time IntroTime = 0;
  Time FadeTime = 0;
  float Speed = 1;
  float Volume = 1;
  float Pitch = 1;
  Time Delay = 0;
  Time Padding = 0;
  float Priority = 0;
  Personal<bool> DirtyTime;  // kept for the host
  Unassigned<CLink<CAudioCueBase>> MasterCue;
  Uncopied<std::vector<Time>> VolumeTimes;   // in rising order; the envelope isn't stored
  Uncopied<std::vector<float>> VolumeDatas;  // a volume for each

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;

  // In milliseconds: by itself, and within its masters. What a speed or pitch of 0 holds still counts as 0.
  virtual float GetOwnDuration() const { return 0; }
  virtual float GetDuration() const { return 0; }

  // Through the masters below `stop`, or through all of them.
  virtual CAudioTiming ComposeTimingUntil(const CAudioCueBase* stop) const;
  CAudioTiming ComposeTiming() const { return ComposeTimingUntil(nullptr); }

  // Multiplies an envelope, which may be empty, by those of the masters and this one, on the top timeline.
  void BuildVolumeEnvelope(std::vector<Time>& times, std::vector<float>& values) const;

 protected:
  // A length at the composed pace and the own one. The former holds the latter already, so that counts twice:
  // at a speed of 2 a clip lasts a quarter.
  float AtPace(float length, const CAudioTiming& timing) const;
};

}  // namespace QV
