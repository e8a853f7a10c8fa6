#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "engine/core/animation/clip_key.h"
#include "engine/core/time.h"

namespace QV {

// A clip plays a source on a timeline. The source's own length is given to whoever needs it, in the time of
// the source's caller (GetScaledEndTime).

// Where the clip begins to play, with its front cut off.
Time GetClipStart(const CClipKey& clip);

// How long it lasts, measured from its Time, and when it ends.
Time GetClipDuration(const CClipKey& clip, Time sourceLength);
Time GetClipEnd(const CClipKey& clip, Time sourceLength);

// What the source shows at a time of the timeline, in the source's time.
Time GetClipLocalTime(Time time, const CClipKey& clip, Time sourceLength);

// The source's time and the timeline's, which differ by the clip's speed.
Time ToSourceTime(Time time, const CClipKey& clip);
Time FromSourceTime(Time time, const CClipKey& clip);

// The clips around a time.
struct ClipPlace {
  bool HasBegun = false;  // any of them
  size_t Previous = 0;
  size_t Next = 0;
  Time UntilNext = TIME_ZERO;

  size_t Playing() const { return UntilNext == 0 ? Next : Previous; }  // the next one from its very start on
};

// By where they begin to play, and by their Time, which looks at no next one.
ClipPlace FindClipAt(Time time, std::span<const CClipKey> clips);
ClipPlace FindClipByTime(Time time, std::span<const CClipKey> clips);

// The clip that plays and the one that follows, where there are any.
struct ClipChoice {
  const CClipKey* Clip = nullptr;
  const CClipKey* Next = nullptr;
  std::optional<float> Weight = {};  // of the next one's first frame, within its TransitionRange
};
std::optional<float> GetTransitionWeight(const CClipKey& clip, const CClipKey& next, Time untilNext);

}  // namespace QV
