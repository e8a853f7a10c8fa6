#pragma once

#include <algorithm>

#include "engine/controls/clip.h"

namespace QV {

// A clip control that cuts from clip to clip: one source is evaluated at a time, and writes the target
// itself. Ahead of all clips it shows the start of the first one; a clip without a source shows nothing.
template <typename T>
class CCutClip : public CClip<T> {
 public:
  void ForEachPart(Parts& parts) override {
    CClip<T>::ForEachPart(parts);
    parts.Work(this->Clips.size());  // each may be asked whether it has something to show
  }

  // The target keeps what the last clip has shown, so clips count too: above the controls' identifiers.
  uint64_t SumSources() const override {
    return CClip<T>::SumSources() + (static_cast<uint64_t>(this->Clips.size()) << 32);
  }

  Result ApplyControls(Time time) override {
    if (!this->Active) return QV_S_FALSE;
    if (!this->Object) return QV_E_INVALIDARG;
    const Time local = this->ScaleTime(time);
    const CClipKey* begun = this->FollowClip(local);
    if (this->Clips.empty() || !this->GetSource(begun ? *begun : this->Clips.front())) return QV_S_FALSE;
    if (begun) this->StepBackToDefinedClip(local);
    const CClipKey& clip = this->Clips[static_cast<size_t>(this->LastClip)];
    const Result result = this->ApplyClip(clip, std::max(local, this->Clips.front().Time));
    return result.Failed() ? result : QV_S_OK;
  }

 protected:
  unsigned ChannelRules() const override { return CClip<T>::ChannelRules() | Parts::Unresolved; }
};

}  // namespace QV
