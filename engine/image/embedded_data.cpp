#include "engine/image/embedded_data.h"

#include <algorithm>
#include <new>
#include <utility>

#include "engine/core/record.h"

namespace QV {

CEmbeddedData& CEmbeddedData::operator=(const CEmbeddedData& other) {
  if (this == &other) return *this;
  if (other.Empty()) Clear();
  else if (Set(View(other).Bytes()) != QV_S_OK) throw std::bad_alloc();
  return *this;
}

Result CEmbeddedData::Set(std::span<const std::byte> bytes) {
  if (bytes.empty()) return QV_S_FALSE;
  CEmbeddedData made;
  if (!made.Reserve(bytes.size())) return QV_E_OUTOFMEMORY;
  const View view(made);
  if (!view.Data()) return QV_E_OUTOFMEMORY;
  std::ranges::copy(bytes, view.Data());
  std::swap(size, made.size);
  std::swap(handle, made.handle);
  std::swap(heap, made.heap);
  return QV_S_OK;
}

void CEmbeddedData::Clear() {
  if (handle) CMmf::MemFree(handle);
  heap.reset();
  size = 0;
}

bool CEmbeddedData::Reserve(size_t newSize) {
  Clear();
  if (newSize > INT32_MAX) return false;  // its length is stored as an int32
  if (!CMmf::MemAlloc(static_cast<uint32_t>(newSize), handle)) {
    handle = 0;
    heap.reset(new (std::nothrow) uint8_t[newSize]);
    if (!heap) return false;
  }
  size = static_cast<uint32_t>(newSize);
  return true;
}

void CEmbeddedData::Transfer(Record& record) {
  const size_t stored = record.Count(size, 1);
  if (record.Reading() && stored && !Reserve(stored)) return record.Fail(QV_E_OUTOFMEMORY);
  if (!stored) return;
  const View view(*this);
  if (!view.Data()) return record.Fail(QV_E_OUTOFMEMORY);
  record.ArrayBytes(view.Data(), stored);
}

}  // namespace QV
