#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "base/result.h"
#include "libs/blockstore/smart_map.h"

namespace QV {

class Record;

// A media file that an object holds as it was read, so that saving writes it back byte for byte. It lies in a
// block of Stelmar, or on the heap where none can be had.
class CEmbeddedData {
 public:
  CEmbeddedData() = default;
  CEmbeddedData(const CEmbeddedData& other) { *this = other; }
  CEmbeddedData& operator=(const CEmbeddedData& other);
  ~CEmbeddedData() { Clear(); }

  // Keeps a copy of the bytes in place of what was there; a failure changes nothing.
  Result Set(std::span<const std::byte> bytes);
  void Clear();

  uint32_t Size() const { return size; }
  bool Empty() const { return size == 0; }
  CMmfHandle Handle() const { return handle; }

  // The length, then the bytes.
  void Transfer(Record& record);

  // Gives access to the bytes while it lives; null when they can't be mapped.
  class View {
   public:
    explicit View(const CEmbeddedData& data)
        : map(data.handle), bytes(map.GetMapAddress(data.heap.get())), size(data.size) {}

    std::byte* Data() const { return reinterpret_cast<std::byte*>(bytes); }
    std::span<const std::byte> Bytes() const { return {Data(), bytes ? size : 0}; }

   private:
    CQVSmartMap map;
    uint8_t* bytes;
    size_t size;
  };

 private:
  bool Reserve(size_t newSize);

  uint32_t size = 0;
  CMmfHandle handle = 0;
  std::unique_ptr<uint8_t[]> heap;
};

}  // namespace QV
