#pragma once

#include <string>
#include <string_view>

namespace QV {

// Code page 1252, the encoding of narrow text. A character that it lacks becomes its plain letter where it
// has one, else a question mark.
char16_t FromCodePage(char byte);
char ToCodePage(char16_t unit);

// UTF-8, the encoding of the system's file names. Every wide text has one, unpaired surrogates included, and
// converts back to itself; bytes that are no UTF-8 become U+FFFD.
std::string WideToUtf8(std::u16string_view text);
std::u16string Utf8ToWide(std::string_view text);

// Whether two names are the same to a file system that ignores case.
bool EqualIgnoringCase(std::u16string_view a, std::u16string_view b);

}  // namespace QV
