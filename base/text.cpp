#include "base/text.h"

#include <algorithm>

#include "platform/code_page.h"

namespace QV {
namespace {

template <typename To, typename From, typename Convert>
std::basic_string<To> ConvertToZero(std::basic_string_view<From> text, Convert convert) {
  text = text.substr(0, text.find(From{}));
  std::basic_string<To> result(text.size(), To{});
  std::ranges::transform(text, result.begin(), convert);
  return result;
}

}  // namespace

std::string WideToNarrowString(std::u16string_view text) {
  return ConvertToZero<char>(text, ToCodePage);
}

std::u16string NarrowToWideString(std::string_view text) {
  return ConvertToZero<char16_t>(text, FromCodePage);
}

std::string ToLowerNarrowString(std::string_view text) {
  return ConvertToZero<char>(
      text, [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; });
}

std::string NumberToNarrowString(uint32_t value) {
  return std::to_string(value);
}

}  // namespace QV
