#include "platform/code_page.h"

#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <bit>
#include <cstdint>

namespace QV {
namespace {

constexpr std::u16string_view FROM_0X80 =  // the others are the character of the same number
    u"\u20AC\u0081\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\u008D\u017D\u008F"
    u"\u0090\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\u009D\u017E\u0178";

constexpr std::string_view LETTERS_FROM_0X_100 =
    "AaAaAaCcCcCcCcDd"
    "\xD0"
    "dEeEeEeEeEeGgGg"
    "GgGgHhHhIiIiIiIi"
    "Ii??JjKk?LlLlLl?"
    "?LlNnNnNn???OoOo"
    "Oo??RrRrRrSsSsSs"
    "??TtTtTtUuUuUuUu"
    "UuUuWwYy?ZzZz???";
static_assert(FROM_0X80.size() == 0x20 && LETTERS_FROM_0X_100.size() == 0x80);

void AppendUtf8(std::string& text, uint32_t character) {
  if (character < 0x80) {
    text += static_cast<char>(character);
    return;
  }
  int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  text += static_cast<char>((0xFF00 >> (more + 1)) | (character >> (6 * more)));
  while (more-- > 0) text += static_cast<char>(0x80 | ((character >> (6 * more)) & 0x3F));
}

// Takes one character off the front of the text; 0xFFFD and a single byte when there is none.
uint32_t TakeUtf8(std::string_view& text) {
  const auto lead = static_cast<uint8_t>(text[0]);
  const size_t length = lead < 0x80 ? 1 : std::countl_one(lead);
  uint32_t character = length == 1 ? lead : lead & (0x7F >> length);
  bool valid = lead < 0x80 || (length >= 2 && length <= 4 && length <= text.size());
  for (size_t i = 1; valid && i < length; ++i) {
    valid = (text[i] & 0xC0) == 0x80;
    character = character << 6 | (text[i] & 0x3F);
  }
  constexpr uint32_t SMALLEST[] = {0, 0, 0x80, 0x800, 0x10000};
  valid = valid && character >= SMALLEST[length] && character < 0x110000;
  text.remove_prefix(valid ? length : 1);
  return valid ? character : 0xFFFD;
}

}  // namespace

char16_t FromCodePage(char byte) {
  const auto value = static_cast<uint8_t>(byte);
  return value >= 0x80 && value < 0xA0 ? FROM_0X80[value - 0x80] : value;
}

char ToCodePage(char16_t unit) {
  if (unit < 0x80 || (unit >= 0xA0 && unit < 0x100)) return static_cast<char>(unit);
  if (const size_t found = FROM_0X80.find(unit); found != FROM_0X80.npos)
    return static_cast<char>(0x80 + found);
  if (unit >= 0x100 && unit < 0x180) return LETTERS_FROM_0X_100[unit - 0x100];
  if (unit >= 0xFF01 && unit <= 0xFF5E) return static_cast<char>(unit - 0xFF01 + '!');  // full width
  return '?';
}

std::string WideToUtf8(std::u16string_view text) {
  std::string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t unit = text[i];
    const char16_t next = i + 1 < text.size() ? text[i + 1] : 0;
    const bool pair = (unit & 0xFC00) == 0xD800 && (next & 0xFC00) == 0xDC00;
    AppendUtf8(result, pair ? 0x10000 + ((unit & 0x3FF) << 10 | (next & 0x3FF)) : unit);
    i += pair;
  }
  return result;
}

std::u16string Utf8ToWide(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  while (!text.empty()) {
    const uint32_t character = TakeUtf8(text);
    if (character < 0x10000) {
      result += static_cast<char16_t>(character);
    } else {
      result += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
      result += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
    }
  }
  return result;
}

bool EqualIgnoringCase(std::u16string_view a, std::u16string_view b) {
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const auto lower = [](char16_t unit) { return unicode ? towlower_l(unit, unicode) : towlower(unit); };
  return std::ranges::equal(a, b, {}, lower, lower);
}

}  // namespace QV
