#include "plugins/repacker2/classes/clip_controls.h"

#include <utility>

namespace QV {

Result CParticleClipControl::Play(CParticleDataControl& source, const ClipEntry& entry, Time time) {
  const Time local = ToTime(time * entry.Frequency);
  const float limit = source.GetEndTime() / source.Frequency * static_cast<float>(entry.LoopCount);
  const bool loops = local >= 0 && local < limit;
  const ERepeatType own = std::exchange(source.Repeat, loops ? ERepeatType::RT_WRAP : ERepeatType::RT_CLAMP);
  const Result result = source.ApplyControls(local);
  source.Repeat = own;
  return result;
}

// A source that has a target refuses another one, and keeps it unless it is this control's: a copy has the
// same sources as its original.
Result CMaterialClipControl::SetTarget(CTamor* object) {
  for (CMaterialDataControl* source : Sources) {
    if (source && (object || source->Object == Object)) static_cast<void>(source->SetTarget(object));
  }
  return CClipSequence::SetTarget(object);
}

void CMaterialClipControl::KeepOwnValues(CStandardMaterial& material) {
  CMaterialDataControl* source = LastIndex < Entries.size() ? GetSource(Entries[LastIndex]) : nullptr;
  if (source) source->KeepOwnValues(material);
}

Result CMaterialClipControl::Play(CMaterialDataControl& source, const ClipEntry& entry, Time time) {
  const std::optional<Time> local = ClipLocalTime(time, entry, source);
  if (!local) return QV_S_FALSE;
  if (const Result result = source.ApplyControls(*local); result.Failed()) return result;
  if (source.HasValues()) SetValues(source.Values);
  return QV_S_OK;
}

}  // namespace QV
