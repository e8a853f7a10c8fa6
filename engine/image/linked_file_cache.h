#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>

#include "base/files.h"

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
// CPointer it keeps the objects; with CLink they have to be removed when they go.
template <typename Link>
class LinkedFileCache {
 public:
  Link Find(const std::u16string& path) const {
    const auto entry = entries.find(path);
    if (entry == entries.end()) return {};
    const auto& [object, fileSize] = entry->second;
    return object->IsAsRead() && fileSize == GetFileSizeByPath(path) ? object : Link();
  }
  void Add(const std::u16string& path, const Link& object) {
    object->MarkAsRead();
    entries.insert_or_assign(path, Entry{object, GetFileSizeByPath(path)});
  }
  void Remove(const void* object) {
    std::erase_if(entries, [object](const auto& entry) { return entry.second.object.Get() == object; });
  }

 private:
  struct Entry {
    Link object;
    int64_t fileSize;
  };
  std::map<std::u16string, Entry> entries;
};

}  // namespace QV
