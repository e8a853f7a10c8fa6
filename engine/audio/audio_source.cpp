#include "engine/audio/audio_source.h"

#include <new>

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CAudioSource::TransferFields(Record& record) {
  record.Links(Cues);
  record.Value(Volume);
  record.Value(Pitch);
  record.Value(Speed);
  record.Value(VolumeChannel);
  if (record.Since(2, 1)) record.Links(Banks);
  if (record.Since(2, 2)) record.Value(Mute);
  if (record.Since(2, 3)) record.Value(MaxProcess);
  if (record.Since(2, 4)) record.Array(BankTime);
  if (record.Reading()) BankTime.resize(Banks.size());
}

void CAudioSource::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Own(Cues);
  parts.Own(Banks);
  parts.Values(BankTime);  // a copy without the banks has no times for them
}

void CAudioSource::DescribeFields(CMemberVisitor& visitor) {
  visitor.Open(u"BankTime");
  for (uint32_t index = 0; index < BankTime.size(); ++index) {
    visitor.OpenElement(index);
    visitor.Member(u"First", &BankTime[index].First);
    visitor.Member(u"Second", &BankTime[index].Second);
    visitor.Close();
  }
  visitor.Close();
  visitor.Member(u"Speed", &Speed);
  visitor.Member(u"Volume", &Volume);
  visitor.Member(u"Pitch", &Pitch);
  visitor.Member(u"Mute", &Mute);
  visitor.Member(u"MaxProcess", &MaxProcess);
  visitor.Member(u"VolumeChannel", &VolumeChannel);
}

// A cue that a track holds too keeps that for its master.
Result CAudioSource::ResolveReferences(const CLoadContext& context) {
  std::erase(Cues, nullptr);
  return CSpatial::ResolveReferences(context);
}

Result CAudioSource::AddCue(CAudioCueBase* cue) try {
  if (!cue) return QV_E_INVALIDARG;
  if (cue->MasterCue) return QV_E_BADFORMAT;
  if (Admit(cue).Failed()) return QV_E_INVALIDARG;
  Cues.push_back(cue);
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

}  // namespace QV
