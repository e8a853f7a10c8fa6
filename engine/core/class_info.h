#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace QV {

using ClassID = uint64_t;
using ObjectID = uint64_t;

inline constexpr ObjectID NULL_OBJECT_ID = 0;  // stands for no object in a file

// The number that stands for a class in kind-of tests: computed from its name alone, whatever the case.
constexpr ClassID ClassIdFromName(std::string_view name, int32_t extra = 0) {
  constexpr size_t significant = 12;
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
  const auto isVowel = [](char c) { return c == 'a' || c == 'e' || c == 'i' || c == 'o' || c == 'u'; };

  // A long name loses vowels, from its second letter on, until twelve letters are left.
  std::array<char, significant> letters{};
  size_t count = 0, length = name.size();
  for (size_t i = 0; i < name.size() && count < significant; ++i) {
    const char letter = lower(name[i]);
    if (i > 0 && length > significant && isVowel(letter)) --length;
    else letters[count++] = letter;
  }

  uint64_t sum = 0;
  for (size_t k = count; k-- > 1;)
    sum = sum * 26 + static_cast<uint64_t>(static_cast<int64_t>(letters[k]) - 97);
  return sum * 4096 + name.size() * 16 + static_cast<uint64_t>(static_cast<int64_t>(extra));
}

// What is known of a class: under which name it is stored, what it derives from, and the version of the
// layout that it writes. A class declared inside another one has its own name here, but a number from both.
struct ClassInfo {
  const char* name;
  const ClassInfo* base;
  int32_t major;
  int32_t minor;
  ClassID id;
  bool hasRecords = true;  // else its owners store what there is to store, if anything

  constexpr int32_t Version() const { return major * 100 + minor; }

  constexpr bool IsKindOf(const ClassInfo& other) const {
    for (const ClassInfo* info = this; info; info = info->base) {
      if (info->id == other.id) return true;
    }
    return false;
  }
};

}  // namespace QV
