#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

namespace QV {

// Wide text is UTF-16, narrow text bytes in code page 1252. Both conversions stop at the first zero and never
// fail: see ToCodePage for the characters that narrow text can't hold.
std::string WideToNarrowString(std::u16string_view text);
std::u16string NarrowToWideString(std::string_view text);

// Wide text of either kind, for code that is generic over the two.
inline std::u16string ToWideString(std::string_view text) {
  return NarrowToWideString(text);
}
inline std::u16string ToWideString(std::u16string_view text) {
  return std::u16string(text);
}

// Turns A to Z into a to z and leaves every other byte; stops at the first zero.
std::string ToLowerNarrowString(std::string_view text);

std::string NumberToNarrowString(uint32_t value);
template <std::integral T>
std::u16string NumberToWideString(T value) {
  return NarrowToWideString(std::to_string(value));
}

}  // namespace QV
