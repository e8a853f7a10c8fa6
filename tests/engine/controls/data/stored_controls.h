#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/core/animation/clip_key.h"
#include "tests/engine/controls/scene.h"

namespace QV::Testing {

// The levels of a stored data control up to its own.
inline ByteWriter DataLevels() {
  return ByteWriter() << ControlLevels() << 2 << 0;
}

// Whether the file of an object ends with these levels.
inline bool IsSavedWith(CBase* object, const ByteWriter& levels) {
  const Bytes file = SaveRoot(object);
  return file.size() >= levels.bytes.size() &&
         std::equal(levels.bytes.rbegin(), levels.bytes.rend(), file.rbegin());
}

// Loads a data control from its own levels; null unless it saves them the same.
template <typename T>
CPointer<T> LoadAndCompare(const ByteWriter& levels) {
  const CPointer<T> control = LoadControl<T>((DataLevels() << levels.bytes).bytes);
  return control && IsSavedWith(control, levels) ? control : nullptr;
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

template <typename T>
CPointer<T> CloneOf(const CPointer<T>& object) {
  PointerMap map;
  CPointer<CBase> clone;
  return object->CloneWithMap(clone, map).Ok() ? dynamic_cast<T*>(clone.Get()) : nullptr;
}

}  // namespace QV::Testing
