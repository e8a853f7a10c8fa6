#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/core/record.h"
#include "libs/blockstore/stored_block.h"

namespace QV {

// An array of plain values that lies in the block store where it is large. It can be read at any time: what
// isn't used is left to the system to page out.
template <PlainValue T>
class CMmfBuffer {
 public:
  // So many values of the source, or zeros without one. A failure changes nothing.
  Result Set(size_t count, const T* source = nullptr) {
    CMmfBuffer made;
    if (count > PTRDIFF_MAX / sizeof(T) || !made.block.Allocate(count * sizeof(T))) return QV_E_OUTOFMEMORY;
    if (source) std::copy_n(source, count, made.data());
    else std::fill_n(made.data(), count, T{});
    block.Swap(made.block);
    return QV_S_OK;
  }
  void Free() { block.Clear(); }

  // As Record::Array.
  void Transfer(Record& record) {
    const size_t bytes = record.Count(size(), sizeof(T)) * sizeof(T);
    if (record.Reading() && bytes && !block.Allocate(bytes)) record.Fail(QV_E_OUTOFMEMORY);
    record.ArrayBytes(data(), bytes);
  }

  CMmfHandle Handle() const { return block.Handle(); }  // 0 on the heap
  size_t size() const { return block.Size() / sizeof(T); }
  bool empty() const { return block.Empty(); }
  T* data() { return reinterpret_cast<T*>(block.Bytes().data()); }
  const T* data() const { return reinterpret_cast<const T*>(block.Bytes().data()); }
  T* begin() { return data(); }
  T* end() { return data() + size(); }
  const T* begin() const { return data(); }
  const T* end() const { return data() + size(); }

 private:
  StoredBlock block;
};

}  // namespace QV
