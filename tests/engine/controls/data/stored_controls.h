#pragma once

#include <cstdint>

#include "engine/core/animation/clip_key.h"
#include "tests/engine/controls/scene.h"

namespace QV::Testing {

// Loads a data control from its own levels; null unless it saves them the same.
template <typename T>
CPointer<T> LoadAndCompare(const ByteWriter& levels) {
  const CPointer<T> control = LoadControl<T>(Pack(DataLevels(), levels.bytes));
  return control && SavesAs(control, levels.bytes) ? control : nullptr;
}

inline CClipKey ClipAt(Time time, int32_t source, float priority = 0) {
  CClipKey clip;
  clip.Time = time;
  clip.ClipID = source;
  clip.Priority = priority;
  return clip;
}

inline Bytes StoredClip(int32_t time, int32_t source) {
  ByteWriter clip;
  clip << 1 << 0 << time << 1 << 0 << 0 << 50.f;
  clip << 1 << 2 << 200.f << source << 1 << 0 << 0 << 0 << 1.f << false << 0.f << false << 0 << 50.f << -1;
  return clip.bytes;
}

}  // namespace QV::Testing
