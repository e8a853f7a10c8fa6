#pragma once

#include <concepts>
#include <cstdint>
#include <map>
#include <string>
#include <utility>

#include "base/files.h"
#include "engine/core/pointer.h"

namespace QV {

// Set while an object is what the cache has read from its file. A copy isn't, nor is an object that was
// assigned to.
struct CacheMark {
  bool set = false;

  CacheMark() = default;
  CacheMark(const CacheMark&) {}
  CacheMark& operator=(const CacheMark&) {
    set = false;
    return *this;
  }
};

// Finds what was read from a file before, as long as neither the file nor the object has changed since. With
// CPointer it keeps the objects; with CLink it forgets those that are gone.
template <typename Link>
class LinkedFileCache {
 public:
  Link Find(const std::u16string& path) const {
    const auto entry = entries.find(path);
    if (entry == entries.end()) return {};
    const auto& [object, fileSize] = entry->second;
    return object && object->IsAsRead() && fileSize == GetFileSizeByPath(path) ? object : Link();
  }
  void Add(const std::u16string& path, const Link& object) {
    if constexpr (std::derived_from<Link, CWeakLink>)
      std::erase_if(entries, [](const auto& entry) { return !entry.second.object; });
    object->MarkAsRead();
    entries.insert_or_assign(path, Entry{object, GetFileSizeByPath(path)});
  }

 private:
  struct Entry {
    Link object;
    int64_t fileSize;
  };
  std::map<std::u16string, Entry> entries;
};

}  // namespace QV
