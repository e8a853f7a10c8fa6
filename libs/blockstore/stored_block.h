#pragma once

#include <cstddef>
#include <span>
#include <utility>

#include "libs/blockstore/mmf.h"

#pragma GCC visibility push(default)

namespace QV {

// Owns some bytes: in a block of CMmf, or on the heap when they are few or the store can't serve. They stay
// at their address, aligned for any plain type, until the next Allocate or Clear.
class StoredBlock {
 public:
  static constexpr size_t SMALLEST_IN_STORE = 256 << 10;

  StoredBlock() = default;
  StoredBlock(const StoredBlock& other);  // throws bad_alloc
  StoredBlock(StoredBlock&& other) noexcept { Swap(other); }
  StoredBlock& operator=(StoredBlock other) noexcept {
    Swap(other);
    return *this;
  }
  ~StoredBlock() { Clear(); }

  // So many undefined bytes, or a copy of these, in place of what was there. False when memory is short,
  // which changes nothing.
  [[nodiscard]] bool Allocate(size_t size);
  [[nodiscard]] bool Assign(std::span<const std::byte> source);
  void Clear();

  std::span<std::byte> Bytes() { return bytes; }
  std::span<const std::byte> Bytes() const { return bytes; }
  size_t Size() const { return bytes.size(); }
  bool Empty() const { return bytes.empty(); }
  CMmfHandle Handle() const { return handle; }  // 0 on the heap

  void Swap(StoredBlock& other) noexcept {
    std::swap(bytes, other.bytes);
    std::swap(handle, other.handle);
  }

 private:
  std::span<std::byte> bytes;
  CMmfHandle handle = 0;
};

}  // namespace QV

#pragma GCC visibility pop
