#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "engine/core/buffer.h"
#include "engine/core/math/bound.h"
#include "engine/core/math/rts.h"
#include "engine/core/pointer.h"
#include "engine/core/time.h"

namespace QV {

class CBase;
struct CPixelBuffer;

// Where a described member lies, by its type. The host may change the value there.
using MemberAddress =
    std::variant<bool*, int8_t*, uint8_t*, int16_t*, uint16_t*, int32_t*, uint32_t*, int64_t*, uint64_t*,
                 float*, std::string*, std::u16string*, CVector2*, CVector3<float>*, CVector4*, CColor*,
                 CQuaternion*, CMatrix3*, CMatrix4*, CRts*, CBound*, CBound2D*, CBuffer<uint32_t>*,
                 CBuffer<int32_t>*, CBuffer<float>*, CBuffer<CVector3<float>>*, std::vector<uint8_t>*,
                 std::vector<int32_t>*, std::vector<uint32_t>*, std::vector<float>*,
                 std::vector<CVector3<float>>*, std::vector<CQuaternion>*, std::vector<CMatrix4>*,
                 std::array<int32_t, 2>*, std::array<int32_t, 3>*>;

// The host's inspector. An object describes itself to it: a group for each class, then its members by name.
class CMemberVisitor {
 public:
  virtual ~CMemberVisitor() = default;

  virtual void Open(std::u16string_view heading) = 0;
  virtual void OpenElement(uint32_t index) = 0;  // of the list whose group is open
  virtual void Close() = 0;

  virtual void Member(std::u16string_view name, MemberAddress value) = 0;
  virtual void TimeMember(std::u16string_view name, Time& value) = 0;
  virtual void ColorMember(std::u16string_view name, CVector3<float>& rgb) = 0;
  virtual void EnumMember(std::u16string_view name, int32_t& value,
                          std::span<const char16_t* const> names) = 0;
  virtual void ObjectMember(std::u16string_view name, CBase* object) = 0;
  virtual void PixelMember(std::u16string_view name, CPixelBuffer& pixels) = 0;

  // A value that is only shown.
  virtual void TextMember(std::u16string_view name, std::u16string_view text) = 0;

  // A number that copies and assignments of its object treat in their own way.
  template <typename T>
  void Member(std::u16string_view name, Scalar<T>* number) {
    Member(name, &number->value);
  }

  template <typename Enum>
  requires std::is_enum_v<Enum>
  void EnumMember(std::u16string_view name, Enum& value, std::span<const char16_t* const> names) {
    static_assert(std::same_as<std::underlying_type_t<Enum>, int32_t>);
    EnumMember(name, reinterpret_cast<int32_t&>(value), names);
  }
};

// Each key as a numbered element of the open group.
template <typename Key>
void DescribeKeys(CMemberVisitor& visitor, std::vector<Key>& keys) {
  for (uint32_t index = 0; index < keys.size(); ++index) {
    visitor.OpenElement(index);
    keys[index].DescribeMembers(visitor);
    visitor.Close();
  }
}

// The same in a group of their own.
template <typename Key>
void DescribeKeys(CMemberVisitor& visitor, std::u16string_view heading, std::vector<Key>& keys) {
  visitor.Open(heading);
  DescribeKeys(visitor, keys);
  visitor.Close();
}

// A group with each value as a numbered element.
template <typename T>
void DescribeValues(CMemberVisitor& visitor, std::u16string_view heading, std::vector<T>& values) {
  visitor.Open(heading);
  for (uint32_t index = 0; index < values.size(); ++index) {
    visitor.OpenElement(index);
    visitor.Member({}, &values[index]);
    visitor.Close();
  }
  visitor.Close();
}

}  // namespace QV
