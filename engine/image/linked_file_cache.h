#pragma once

#include <algorithm>
#include <cstddef>
#include <string>
#include <unordered_map>

#include "base/files.h"
#include "engine/core/pointer.h"

namespace QV {

// A file that content links to.
struct LinkedFile {
  std::u16string name;   // the path that led to it
  std::u16string place;  // as the system spells it; empty when nothing is there
};

// Finds the living object that was read from a file before, as long as neither of the two has changed since.
template <typename T>
class LinkedFileCache {
 public:
  // It stays when the process ends: other threads may still load.
  static LinkedFileCache& Get() {
    static auto& cache = *new LinkedFileCache;
    return cache;
  }

  // The stamp is the file's present one.
  T* Find(const std::u16string& name, const FileStamp& stamp) const {
    const auto entry = entries.find(name);
    if (entry == entries.end() || entry->second.stamp != stamp) return nullptr;
    T* object = entry->second.object;
    return object && object->IsAsRead() ? object : nullptr;
  }

  // The stamp is from before the file was read: it may have changed meanwhile.
  void Add(const std::u16string& name, const FileStamp& stamp, T* object) {
    if (entries.size() >= mostEntries) {
      std::erase_if(entries, [](const auto& entry) { return !entry.second.object; });
      mostEntries = std::max(FEW_ENTRIES, 2 * entries.size());
    }
    object->MarkAsRead();
    entries.insert_or_assign(name, Entry{object, stamp});
  }

 private:
  struct Entry {
    CLink<T> object;
    FileStamp stamp;
  };
  static constexpr size_t FEW_ENTRIES = 64;

  std::unordered_map<std::u16string, Entry> entries;
  size_t mostEntries = FEW_ENTRIES;  // before those without an object go
};

}  // namespace QV
