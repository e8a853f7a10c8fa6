#pragma once

#include <cstddef>
#include <cstring>
#include <memory>

#include "base/byte_source.h"
#include "engine/core/record.h"

namespace QV {

// Gathers the small values of object records into larger pieces for a byte sink.
class RecordSink {
 public:
  RecordSink(CIoBuffer& io, CProgress* progress);
  RecordSink(const RecordSink&) = delete;
  RecordSink& operator=(const RecordSink&) = delete;

  [[gnu::always_inline]] void Write(const void* data, size_t size) {
    if (size > CAPACITY - used) return WriteThrough(data, size);
    std::memcpy(buffer.get() + used, data, size);
    used += size;
  }
  template <PlainValue T>
  void Value(T value) {
    Write(&value, sizeof(T));
  }
  void Name(std::string_view name);

  // `size` is what the object measures, header included.
  void Object(CBase& object, uint64_t size);

  // Passes on what is left. The first failure of the sink is the answer.
  Result Flush();

 private:
  static constexpr size_t CAPACITY = 1 << 16;

  void WriteThrough(const void* data, size_t size);

  CIoBuffer& io;
  CProgress* progress;
  Record record;
  Result result = QV_S_OK;
  std::unique_ptr<std::byte[]> buffer;
  size_t used = 0;
};

}  // namespace QV
