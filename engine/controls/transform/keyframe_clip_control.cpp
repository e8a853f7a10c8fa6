#include "engine/controls/transform/keyframe_clip_control.h"

#include <algorithm>
#include <string>

#include "base/text.h"
#include "engine/core/record.h"

namespace QV {
namespace {

// Before version 2.00 the names were narrow.
void ReadNarrowName(Record& record, std::array<char16_t, 32>& name) {
  std::array<char, 32> narrow{};
  record.Value(narrow);
  const std::u16string wide = NarrowToWideString({narrow.data(), narrow.size()});
  name = {};
  std::copy_n(wide.begin(), std::min(wide.size(), name.size() - 1), name.begin());
}

}  // namespace

void CKeyframeClipControl::TransferFields(Record& record) {
  const float start = record.Reading() ? GetOldStart(record, *this) : 0;
  record.List(NamedClips, record.Since(2, 0) ? 80 : 48, [&](CNamedClip& clip) {
    if (record.Since(2, 0)) record.Value(clip.Name);
    else ReadNarrowName(record, clip.Name);
    record.Value(clip.ClipID);
    record.Value(clip.LoopCount);
    record.Value(clip.BeginTime);
    record.Value(clip.EndTime);
    clip.BeginTime -= start;
    clip.EndTime -= start;
  });
  record.Array(Placements);
}

void CKeyframeClipControl::BakeFrequency() {
  BakedFrequency = Frequency;
  CKeyframeControl::BakeFrequency();
}

CBase* CKeyframeClipControl::Duplicate() const {
  auto* copy = new CKeyframeClipControl(*this);
  copy->Repeat = ERepeatType::RT_CLAMP;
  return copy;
}

}  // namespace QV
