#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstddef>
#include <string_view>

#include "engine/core/animation/time_key.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/core/stored.h"

namespace QV {

// Of a class that is declared inside another one.
template <size_t Outer, size_t Inner>
constexpr ClassID NestedClassId(FixedString<Outer> outer, FixedString<Inner> inner) {
  char both[Outer + Inner - 1];
  std::ranges::copy(inner.text, std::copy_n(outer.text, Outer - 1, both));
  return ClassIdFromName({both, sizeof both - 1});
}

// Gives a control's key its class record, and stores and shows its fields, which it lists in stored order:
//
//   struct CDofKey : StoredKey<CDofKey, CTransitionKey, "CCameraControl", "CDofKey"> {
//     float Range = 0;
//     EDofEffect Effect = EDofEffect::DOF_None;
//
//     static void ForEachField(auto visit) {
//       visit(u"Range", &CDofKey::Range);
//       visit(u"Effect", &CDofKey::Effect, DOF_EFFECT_NAMES);
//     }
//   };
//
// A key that has more to it than fields says so in a Transfer and a DescribeMembers of its own.
template <typename Key, typename Base, FixedString Control, FixedString Name, int32_t Major = 1,
          int32_t Minor = 0>
struct StoredKey : Base {
  static constexpr ClassInfo Info{Name.text, &Base::Info, Major, Minor, NestedClassId(Control, Name)};

  void Transfer(Record& record) {
    Base::Transfer(record);
    record.KeyLevel(Info);
    TransferFields(record);
  }
  void TransferFields(Record& record) {  // as old layouts have them, too
    Key::ForEachField([&](auto, auto field, auto...) { record.Value(Self().*field); });
  }

  void DescribeMembers(CMemberVisitor& visitor) {
    CTimeKey::DescribeMembers(visitor);
    Key::ForEachField(
        [&](auto name, auto field, auto... how) { Describe(visitor, name, Self().*field, how...); });
    if constexpr (!std::same_as<Base, CTimeKey>) Base::DescribeMembers(visitor);
  }

 private:
  Key& Self() { return static_cast<Key&>(*this); }

  // As what its type is, as what one of the visitor's operations takes it for, or by the names of its values.
  static void Describe(CMemberVisitor& visitor, std::u16string_view name, auto& value) {
    visitor.Member(name, &value);
  }
  template <typename T>
  static void Describe(CMemberVisitor& visitor, std::u16string_view name, T& value,
                       void (CMemberVisitor::*show)(std::u16string_view, T&)) {
    (visitor.*show)(name, value);
  }
  template <size_t Count>
  static void Describe(CMemberVisitor& visitor, std::u16string_view name, auto& value,
                       const std::array<const char16_t*, Count>& names) {
    visitor.EnumMember(name, value, names);
  }
};

}  // namespace QV
