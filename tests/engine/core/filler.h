/*
 * Walks the described members of an object and changes them, so that a test can tell whether they
 * survive a copy or a round trip. Values come from one running counter, which Member resets for
 * triangle data so that counts and index lists agree.
 */
#pragma once

#include <algorithm>
#include <type_traits>
#include <variant>

#include "engine/core/member_visitor.h"

namespace QV::Testing {

// Gives every described member a value of its own.
class Filler : public CMemberVisitor {
 public:
  void Open(std::u16string_view) override {}
  void OpenElement(uint32_t) override {}
  void Close() override {}
  void Member(std::u16string_view name, MemberAddress value) override {
    if (name == u"Marked" || name == u"LinkName" || name == u"Link Name") return;  // no such file
    if (name == u"TriangleQuantity") next = TRIANGLES - 1;
    // The next count is then 1 % 5 + 1 = 2, and Set gets 2 * 3 = 6 indices, matching a
    // TriangleQuantity of 2.
    if (name.ends_with(u"TriIndex")) next = TRIANGLES - 2;  // for as many triangles
    std::visit([this](auto* member) { Fill(*member); }, value);
  }
  void TimeMember(std::u16string_view, Time& value) override { value = ++next; }
  void ColorMember(std::u16string_view, CVector3<float>& rgb) override { Fill(rgb); }
  void EnumMember(std::u16string_view, int32_t& value, std::span<const char16_t* const> names) override {
    // The last name's index, so four names give 3.
    value = static_cast<int32_t>(names.size()) - 1;
  }
  void ObjectMember(std::u16string_view, CBase*) override {}
  void PixelMember(std::u16string_view, CPixelBuffer&) override {}
  void TextMember(std::u16string_view, std::u16string_view) override {}

 private:
  static constexpr int TRIANGLES = 2;  // of every mesh

  template <typename T>
  void Fill(T& value) {
    // The order matters: bool is arithmetic too, and numbers are trivially copyable. Other
    // trivially copyable types are filled as floats, all with one number.
    if constexpr (std::is_same_v<T, bool>) value = !value;
    else if constexpr (std::is_arithmetic_v<T>) value = static_cast<T>(++next % 100);
    else if constexpr (std::is_trivially_copyable_v<T>)
      std::fill_n(reinterpret_cast<float*>(&value), sizeof(T) / 4, ++next);
    else if constexpr (requires { value.Set(1); })
      static_cast<void>(value.Set(static_cast<size_t>(++next % 5 + 1) * 3));  // whole triangles
    else value.resize(static_cast<size_t>(++next % 5 + 1));
  }

  int next = 0;
};

}  // namespace QV::Testing
