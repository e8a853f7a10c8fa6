#include "engine/audio/audio_track.h"

#include <algorithm>
#include <new>
#include <optional>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CAudioTrack::TransferFields(Record& record) {
  record.Links(cues);
  if (record.Since(2, 1)) record.Value(Loop);
}

void CAudioTrack::ForEachPart(Parts& parts) {
  CAudioCueBase::ForEachPart(parts);
  parts.Own(cues, Parts::Evaluated);
}

void CAudioTrack::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Loop", &Loop);
}

Result CAudioTrack::ResolveReferences(const CLoadContext&) {
  std::erase(cues, nullptr);
  AdoptCues();
  return QV_S_OK;
}

void CAudioTrack::AdoptCues() {
  for (CAudioCueBase* cue : cues) cue->MasterCue.Set(this);
}

// A file can give a cue to two tracks, of which one is its master.
void CAudioTrack::Dismiss(CAudioCueBase& cue) const {
  if (cue.MasterCue.Get() == this) cue.MasterCue.Set(nullptr);
}

Result CAudioTrack::AssignTo(CBase* target, ReleaseList& released) {
  if (target == this) return QV_S_OK;
  auto* track = dynamic_cast<CAudioTrack*>(target);
  if (const Result result = Stored::AssignTo(target, released); result.Failed()) return result;
  track->AdoptCues();
  Modified |= !cues.empty();
  cues.clear();
  return QV_S_OK;
}

Result CAudioTrack::AddCue(CAudioCueBase* cue, bool replace) try {
  if (!cue) return QV_E_INVALIDARG;
  if (cue->MasterCue) return QV_E_BADFORMAT;
  if (Admit(cue).Failed()) return QV_E_INVALIDARG;
  cue->MasterCue.Set(this);
  const auto startOf = [](const CAudioCueBase* member) { return member->ComposeTiming().Start; };
  const Time start = startOf(cue);
  const auto place = std::ranges::lower_bound(cues, start, {}, startOf);
  if (replace && place != cues.end() && startOf(*place) == start) {
    if (place->Get() != cue) Dismiss(**place);
    *place = cue;
  } else {
    cues.insert(place, cue);
  }
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CAudioTrack::RemoveCue(CAudioCueBase* cue) {
  if (!cue) return QV_E_INVALIDARG;
  Dismiss(*cue);
  Modified |= std::erase(cues, cue) != 0;
  return QV_S_OK;
}

float CAudioTrack::GetPaddedLength() const {
  std::optional<float> last;
  for (const CAudioCueBase* cue : cues) {
    const float end = cue->GetOwnDuration() + static_cast<float>(cue->StartTime);
    last = std::max(last.value_or(end), end);
  }
  return static_cast<float>(Padding) + last.value_or(0);
}

float CAudioTrack::GetOwnDuration() const {
  return AtPace(GetPaddedLength(), {});
}

float CAudioTrack::GetDuration() const {
  return AtPace(GetPaddedLength(), ComposeTiming());
}

CAudioTiming CAudioTrack::ComposeTimingUntil(const CAudioCueBase* stop) const {
  CAudioTiming timing = CAudioCueBase::ComposeTimingUntil(stop);
  timing.Loop = static_cast<int32_t>(std::min<int64_t>(int64_t{timing.Loop} * Loop, INT32_MAX));
  return timing;
}

}  // namespace QV
