#pragma once

#include <cstdint>
#include <new>

namespace QV {

// The answer of every engine operation: 0 or more is success, a negative code says what went wrong.
struct [[nodiscard]] Result {
  uint32_t code = 0;

  constexpr bool Failed() const { return static_cast<int32_t>(code) < 0; }
  constexpr bool Ok() const { return !Failed(); }

  // For work that goes on behind a failure: the first one stays.
  constexpr void Note(Result next) {
    if (Ok() && next.Failed()) *this = next;
  }

  friend constexpr bool operator==(Result, Result) = default;
};

inline constexpr Result QV_S_OK{0};
inline constexpr Result QV_S_FALSE{1};  // success with nothing done
inline constexpr Result QV_E_FAIL{0x80000000};
inline constexpr Result QV_E_NOTIMPL{0x80000001};
inline constexpr Result QV_E_OUTOFMEMORY{0x80000002};
inline constexpr Result QV_E_INVALIDARG{0x80000003};
inline constexpr Result QV_E_OUTOFRANGE{0x80000004};
inline constexpr Result QV_E_BADFORMAT{0x80000005};
inline constexpr Result QV_E_FILEIO{0x80000006};
inline constexpr Result QV_E_FILENOTFOUND{0x80000007};
inline constexpr Result QV_E_UNSUPPORTED{0x80000008};
inline constexpr Result QV_E_UNKNOWNCLASS{0x80000009};
inline constexpr Result QV_E_VERSION{0x8000000A};       // stored by a newer engine
inline constexpr Result QV_E_NOTSUPPORTED{0x8000000B};  // not by this object, or not in its present state
inline constexpr Result QV_E_STREAM{0x8000000C};
inline constexpr Result QV_E_NOTFOUND{0x80030001};
inline constexpr Result QV_E_GEOMETRYORDER{0x80030002};  // geometry data goes by vertex count, largest first
inline constexpr Result QV_E_NOTARGET{0x80050000};
inline constexpr Result QV_E_NOCOPY{0x80050004};

// For steps inside an operation that catches std::bad_alloc: lost memory ends it, any other result is passed
// on.
inline Result ThrowLostMemory(Result result) {
  if (result == QV_E_OUTOFMEMORY) throw std::bad_alloc();
  return result;
}

}  // namespace QV
