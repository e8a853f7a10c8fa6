#pragma once

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <functional>
#include <iterator>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/animation/control.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/animation/stored_key.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

// The two keys around a time; false when there are none. Outside of all keys, both are the nearest one.
template <typename Key>
struct KeysAround {
  const Key* Previous = nullptr;
  const Key* Next = nullptr;
  float Fraction = 0;  // of the way from one to the other

  explicit operator bool() const { return Previous != nullptr; }

  // The later key says how the values go from one to the other.
  float Eased() const { return EaseByTransitionKey(Fraction, *Next); }

  // A number or a vector between those of the keys.
  template <typename T, typename Level>
  T Between(T Level::*value, float fraction) const {
    return Previous->*value + (Next->*value - Previous->*value) * fraction;
  }
};

// The cursor stays with the keys, so that the next search starts where this one ended.
template <typename Key, std::integral Cursor>
KeysAround<Key> FindKeysAround(Time time, const std::vector<Key>& keys, Cursor& cursor) {
  size_t place = static_cast<size_t>(cursor);
  KeyInterval interval;
  if (FindKeyInterval(time, std::span(keys), place, interval) == KeyMatch::NoKeys) return {};
  cursor = static_cast<Cursor>(place);
  return {&keys[interval.Previous], &keys[interval.Next], interval.Fraction};
}

// The same as places in a plain list of times, whose values stand in other lists.
template <std::integral Cursor>
KeyInterval FindTimesAround(Time time, const std::vector<Time>& times, Cursor& cursor) {
  size_t place = static_cast<size_t>(cursor);
  KeyInterval interval;
  FindTimeInterval(time, std::span(times), place, interval);
  cursor = static_cast<Cursor>(place);
  return interval;
}

// For values that are held: the last key at or before a time, ahead of all the first one. Null without keys.
template <typename Key, std::integral Cursor>
const Key* FindKeyInForce(Time time, const std::vector<Key>& keys, Cursor& cursor) {
  size_t index = 0;
  if (FindTimeIndex(time, std::span(keys), static_cast<size_t>(cursor), index) == KeyMatch::NoKeys) index = 0;
  cursor = static_cast<Cursor>(index);
  return keys.empty() ? nullptr : &keys[index];
}

// The time of the last key of all lists, and not below 0.
template <typename... Keys>
Time GetLatestKeyTime(const std::vector<Keys>&... lists) {
  return std::max({TIME_ZERO, GetLastKeyTime(lists)...});
}

// The same for any number of tracks, each of which is a list of keys or has one.
template <typename Tracks, typename GetKeys = std::identity>
Time GetLatestTrackTime(const Tracks& tracks, GetKeys keys = {}) {
  Time end = TIME_ZERO;
  for (const auto& track : tracks) end = std::max(end, GetLastKeyTime(std::invoke(keys, track)));
  return end;
}

// Whether a time is that of the first key, or later.
template <typename Key>
bool HasReachedKeys(Time time, const std::vector<Key>& keys) {
  return !keys.empty() && !IsBefore(time, keys.front().Time);
}

// As QueryLatestEvent, with a key for an event. Only between keys of the same time does the priority count.
inline int OfferKeyEvent(Time start, float priority, CControl::Activity& best) {
  if (!(start > best.Start || (start == best.Start && priority > best.Priority))) return 0;
  best = {start, start, priority};
  return 2;
}

// A group for the inspector with a list of keys and its cursor.
template <typename Key>
void DescribeKeyGroup(CMemberVisitor& visitor, std::u16string_view heading, std::u16string_view cursorName,
                      uint32_t& cursor, std::vector<Key>& keys) {
  visitor.Open(heading);
  visitor.Member(cursorName, &cursor);
  DescribeKeys(visitor, keys);
  visitor.Close();
}

// As if each key were inserted in its turn, whatever their order.
template <typename Key>
void SnapKeys(std::vector<Key>& keys, float framesPerSecond) {
  for (Key& key : keys) key.Time = SnapTimeToFrame(key.Time, framesPerSecond);
  std::ranges::stable_sort(keys, {}, &Key::Time);
  const auto isSameFrame = [](const Key& a, const Key& b) { return a.Time == b.Time; };
  keys.erase(keys.begin(), std::unique(keys.rbegin(), keys.rend(), isSameFrame).base());
}

// Moves the keys of a control to where they play, and leaves it a Frequency of 1.
template <typename... Keys>
void DivideByFrequency(CControl& control, std::vector<Keys>&... lists) {
  (std::ranges::for_each(lists, [&](CTimeKey& key) { key.Time = control.UnscaleTime(key.Time); }), ...);
  control.Frequency = 1;
}

// Up to version 2.00 of the control level, a keyed control's times were counted from a start, which is what
// the control's Weight holds while such a record is read.
inline float GetOldStart(const Record& record, const CControl& control) {
  return record.StoredVersion(CControl::Info) <= 200 ? control.Weight : 0.0f;
}

// Keys in the layouts from before there were keys: a list for each field, in the order of the calls. The
// first one says how many keys there are; a list that is too short for them fails the record.
//
//   KeyColumns columns(record, Keys);
//   columns.Times(1, 1);
//   columns.Value(&CWeightKey::Weight);
//   columns.Skip<float>();
template <typename Key>
class KeyColumns {
 public:
  KeyColumns(Record& record, std::vector<Key>& keys) : record(record), keys(keys) {}

  // They were floats before the given version.
  void Times(int32_t major, int32_t minor) {
    Field(&Key::Time, [=, this](std::vector<Time>& times) { record.Times(times, major, minor); });
  }
  template <typename T, typename Level>
  void Value(T Level::*field) {
    Field(field, [this](std::vector<T>& values) { record.Array(values); });
  }
  template <typename Link, typename Level>
  void Links(Link Level::*field, bool wide) {
    Field(field, [=, this](std::vector<Link>& links) { record.Links(links, wide); });
  }

  // A field that was stored as something else.
  template <typename Get, typename Set>
  void Converted(Get get, Set set) {
    const auto setRead = [=, this](Key& key, const auto& value) {
      if (record.Reading()) set(key, value);
    };
    Column(get, setRead, [this](auto& values) { record.Array(values); });
  }

  // A list that has no field of its own: what is read, and what is written for every key.
  template <typename T>
  std::vector<T> List(T written) {
    std::vector<T> values(record.Reading() ? 0 : keys.size(), written);
    record.Array(values);
    return HasAll(values.size()) ? values : std::vector<T>(keys.size(), written);
  }

  // A list that nothing keeps.
  template <typename T>
  void Skip() {
    std::vector<T> values(record.Reading() ? 0 : keys.size());
    record.Array(values);
  }

  // The other fields of each key together, in `bytes` bytes at the least. Keys without them are dropped.
  template <typename Transfer>
  void Records(size_t bytes, Transfer transfer) {
    const size_t count = record.Count(keys.size(), bytes);
    if (count > keys.size()) return record.Fail(QV_E_BADFORMAT);
    if (record.Reading()) keys.resize(count);
    for (Key& key : keys) {
      if (record.Failed()) return;
      transfer(key);
    }
  }

 private:
  template <typename T, typename Level, typename Transfer>
  void Field(T Level::*field, Transfer transfer) {
    Column([=](const Key& key) { return key.*field; }, [=](Key& key, const T& value) { key.*field = value; },
           transfer);
  }

  template <typename Get, typename Set, typename Transfer>
  void Column(Get get, Set set, Transfer transfer) {
    std::vector<std::invoke_result_t<Get, const Key&>> values;
    if (!record.Reading()) std::ranges::transform(keys, std::back_inserter(values), get);
    transfer(values);
    if (!HasAll(values.size())) return;
    for (size_t i = 0; i < keys.size(); ++i) set(keys[i], values[i]);
  }

  // Whether a list has a value for each key.
  bool HasAll(size_t count) {
    if (record.Reading() && !std::exchange(hasKeys, true)) keys.assign(count, Key());
    if (count < keys.size()) record.Fail(QV_E_BADFORMAT);
    return count >= keys.size();
  }

  Record& record;
  std::vector<Key>& keys;
  bool hasKeys = false;
};

}  // namespace QV
