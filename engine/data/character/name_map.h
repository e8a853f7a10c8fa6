#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/record.h"

namespace QV {

// Values by name, and the two forms in which they are stored. A name that a file has twice keeps its first
// value.
template <typename T>
using NameMap = std::map<std::u16string, T>;

// Each name before its value.
template <typename T>
void TransferPairs(Record& record, NameMap<T>& map) {
  const auto transfer = [&record](std::u16string& name, T& value) {
    record.Text(name);
    if constexpr (PlainValue<T>) record.Value(value);
    else record.Text(value);
  };
  record.Entries(map, 8, transfer, Record::Repeated::FirstStays);
}

// All values, then all names.
template <PlainValue T>
void TransferRuns(Record& record, NameMap<T>& map) {
  std::vector<std::pair<std::u16string, T>> entries;
  if (!record.Reading()) entries.assign(map.begin(), map.end());
  record.List(entries, 4 + sizeof(T), [&record](auto& entry) { record.Value(entry.second); });
  for (auto& entry : entries) record.Text(entry.first);
  if (!record.Reading()) return;
  map.clear();
  for (auto& [name, value] : entries) map.try_emplace(std::move(name), value);
}

}  // namespace QV
