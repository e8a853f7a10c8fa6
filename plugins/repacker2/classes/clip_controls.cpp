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

// A layer adds up the values of its channels: there the material's own take the place of what has played.
Result CMaterialClipControl::Wait() {
  waits = true;
  const CStandardMaterial* material = GetTarget();
  if (material && HasValues()) SetValues(CMaterialValues::Of(*material));
  return QV_S_FALSE;
}

Result CMaterialClipControl::Play(CMaterialDataControl& source, const ClipEntry& entry, Time time) {
  const std::optional<Time> local = ClipLocalTime(time, entry, source);
  if (!local) return QV_S_FALSE;
  if (const Result result = source.ApplyControls(*local); result.Failed()) return result;
  if (!source.HasValues()) return QV_S_OK;
  SetValues(source.Values);
  waits = false;
  return QV_S_OK;
}

}  // namespace QV
