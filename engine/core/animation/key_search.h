#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "engine/core/time.h"

namespace QV {

// Where a search among sorted times ended.
enum class KeyMatch {
  NoKeys = 0,
  BeforeFirst = 1,
  Backward = 2,  // found by going back from the start
  OnKey = 3,
  Forward = 4,
  AfterLast = 5
};

// Times as they are, and keys by their Time.
inline Time TimeOf(Time time) {
  return time;
}
template <typename Key>
Time TimeOf(const Key& key) {
  return key.Time;
}
template <typename Key>
Time GetLastKeyTime(const std::vector<Key>& keys) {
  return keys.empty() ? TIME_ZERO : TimeOf(keys.back());
}

// The last key at or before a time. The search goes from the start index, where it ended for the time before:
// neighbouring times take a step or two.
template <typename Key>
KeyMatch FindTimeIndex(Time time, std::span<const Key> keys, size_t start, size_t& index) {
  index = start;
  if (keys.empty()) return KeyMatch::NoKeys;
  if (index >= keys.size()) index = 0;

  // The first and the last key lie far away in memory: they are only asked when the near ones can't tell.
  if (IsBefore(time, TimeOf(keys[index - (index > 0)])) && IsBefore(time, TimeOf(keys.front()))) {
    index = 0;
    return KeyMatch::BeforeFirst;
  }
  if (IsBefore(TimeOf(keys[std::min(index + 1, keys.size() - 1)]), time) &&
      IsBefore(TimeOf(keys.back()), time)) {
    index = keys.size() - 1;
    return KeyMatch::AfterLast;
  }
  if (IsSameTime(time, TimeOf(keys[index]))) {
    while (index + 1 < keys.size() && IsSameTime(time, TimeOf(keys[index + 1]))) ++index;
    return KeyMatch::OnKey;
  }
  if (IsBefore(time, TimeOf(keys[index]))) {
    while (IsBefore(time, TimeOf(keys[index]))) --index;
    return KeyMatch::Backward;
  }
  while (index + 1 < keys.size() && !IsBefore(time, TimeOf(keys[index + 1]))) ++index;
  return IsSameTime(time, TimeOf(keys[index])) ? KeyMatch::OnKey : KeyMatch::Forward;
}

// The two keys around a time, and how far the time is from one to the other. They are the same at a key, and
// where the time lies outside of all.
struct KeyInterval {
  size_t Previous = 0;
  size_t Next = 0;
  float Fraction = 0;
};

// As FindTimeIndex, for values between two times. The cursor keeps where the search ended.
template <typename Key>
KeyMatch FindTimeInterval(Time time, std::span<const Key> keys, size_t& cursor, KeyInterval& interval) {
  if (keys.empty()) return KeyMatch::NoKeys;
  const size_t start = cursor < keys.size() ? cursor : 0;
  KeyMatch match = FindTimeIndex(time, keys, start, cursor);
  interval = {cursor, cursor, 0};
  const bool walked = cursor != start || match == KeyMatch::Forward;
  if (match == KeyMatch::BeforeFirst || match == KeyMatch::AfterLast || !walked) return match;

  if (match == KeyMatch::OnKey) match = KeyMatch::Forward;  // it was reached, not met at the start
  if (cursor + 1 == keys.size()) return match;
  interval.Next = cursor + 1;
  interval.Fraction = GetFractionBetween(time, TimeOf(keys[cursor]), TimeOf(keys[cursor + 1]));
  return match;
}

// The same for keys. Going forward, it leaves the cursor on the next key, and ending on one is OnKey.
template <typename Key>
KeyMatch FindKeyInterval(Time time, std::span<const Key> keys, size_t& cursor, KeyInterval& interval) {
  const KeyMatch match = FindTimeInterval(time, keys, cursor, interval);
  if (match != KeyMatch::Forward) return match;
  cursor = interval.Next;
  return interval.Previous == interval.Next ? KeyMatch::OnKey : match;
}

// Puts a key at the nearest frame, in place of one that is there.
template <typename Key>
void InsertKey(std::vector<Key>& keys, Key key, float framesPerSecond) {
  key.Time = SnapTimeToFrame(key.Time, framesPerSecond);
  const auto place = std::ranges::lower_bound(keys, key.Time, {}, &Key::Time);
  if (place != keys.end() && place->Time == key.Time) *place = std::move(key);
  else keys.insert(place, std::move(key));
}

}  // namespace QV
