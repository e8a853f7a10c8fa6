#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "base/byte_source.h"
#include "base/result.h"

namespace QV {

// Plain values, one after another, over a byte source or sink.
class CValueStream {
 public:
  explicit CValueStream(CIoBuffer& io, CProgress* progress = nullptr) : io(io), progress(progress) {}

  Result ReadBytes(void* bytes, uint64_t length) {
    const Result result = io.ReadIn(bytes, length, length, progress);
    if (result.Ok()) position += length;
    return result;
  }
  Result WriteBytes(const void* bytes, uint64_t length) { return io.WriteOut(bytes, length, progress); }
  Result Skip(uint64_t length) {
    const Result result = io.Skip(length);
    if (result.Ok()) position += length;
    return result;
  }

  template <typename T>
  requires std::is_arithmetic_v<T> Result Read(T& value) { return ReadBytes(&value, sizeof(T)); }
  template <typename T>
  requires std::is_arithmetic_v<T> Result Write(T value) { return WriteBytes(&value, sizeof(T)); }

  // A text is its uint32 length, then its units. One that is longer than what is left of the source fails.
  Result Read(std::string& text) { return ReadText(text); }
  Result Read(std::u16string& text) { return ReadText(text); }
  Result Write(std::string_view text) { return WriteText(text); }
  Result Write(std::u16string_view text) { return WriteText(text); }

  // How many bytes the source still has. Some sources know only their size.
  uint64_t Left() const {
    if (const uint64_t remaining = io.GetRemainingSize()) return remaining;
    return io.GetSize() > position ? io.GetSize() - position : 0;
  }

 private:
  template <typename Text>
  Result ReadText(Text& text) {
    uint32_t length = 0;
    if (const Result result = Read(length); result.Failed()) return result;
    if (length > Left() / sizeof(text[0])) return QV_E_STREAM;
    text.resize(length);
    return length ? ReadBytes(text.data(), length * sizeof(text[0])) : QV_S_OK;
  }
  template <typename Text>
  Result WriteText(Text text) {
    if (text.size() > UINT32_MAX) return QV_E_OUTOFRANGE;
    const Result result = Write(static_cast<uint32_t>(text.size()));
    return result.Failed() || text.empty() ? result : WriteBytes(text.data(), text.size() * sizeof(text[0]));
  }

  CIoBuffer& io;
  CProgress* progress;
  uint64_t position = 0;
};

}  // namespace QV
