#pragma once

#include <cstddef>

#include "platform/file.h"

namespace QV {

// The first bytes of a file as memory: what is written there is in the file.
class FileMapping {
 public:
  FileMapping() = default;
  FileMapping(const File& file, size_t size);  // Data() is null when it fails
  ~FileMapping();
  FileMapping(FileMapping&& other) noexcept { *this = std::move(other); }
  FileMapping& operator=(FileMapping&& other) noexcept {
    std::swap(data, other.data);
    std::swap(size, other.size);
    return *this;
  }

  std::byte* Data() const { return data; }

  void MakePrivate(const File& file);  // from now on, what is written stays in the process

 private:
  std::byte* data = nullptr;
  size_t size = 0;
};

}  // namespace QV
