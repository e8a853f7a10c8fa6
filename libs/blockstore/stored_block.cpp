#include "libs/blockstore/stored_block.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <new>

namespace QV {

StoredBlock::StoredBlock(const StoredBlock& other) {
  if (!Assign(other.bytes)) throw std::bad_alloc();
}

bool StoredBlock::Allocate(size_t size) {
  StoredBlock made;
  if (size > 0) {
    const bool inStore = size >= SMALLEST_IN_STORE && size <= UINT32_MAX &&
                         CMmf::MemAlloc(static_cast<uint32_t>(size), made.handle);
    void* data = inStore ? CMmf::MapWindow(made.handle, 0, static_cast<uint32_t>(size)) : std::malloc(size);
    if (!data) return false;
    made.bytes = {static_cast<std::byte*>(data), size};
  }
  Swap(made);
  return true;
}

bool StoredBlock::Assign(std::span<const std::byte> source) {
  StoredBlock made;
  if (!made.Allocate(source.size())) return false;
  std::ranges::copy(source, made.bytes.begin());
  Swap(made);
  return true;
}

void StoredBlock::Clear() {
  if (handle) CMmf::MemFree(handle);
  else std::free(bytes.data());
  bytes = {};
}

}  // namespace QV
