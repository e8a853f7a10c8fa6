#pragma once

#include <algorithm>
#include <cstddef>
#include <new>
#include <type_traits>

#include "engine/core/base.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"
#include "engine/core/revision.h"

namespace QV {

// A text that a template can have as its argument.
template <size_t N>
struct FixedString {
  char text[N];
  constexpr FixedString(const char (&source)[N]) { std::copy_n(source, N, text); }
};

// Gives a class its record and what follows from its type alone:
//
//   class CBillboard : public Stored<CBillboard, CTamor, "CBillboard", 2, 1> { ...
template <typename Class, typename Base, FixedString Name, int32_t Major, int32_t Minor>
class Stored : public Base {
  static_assert(HasLevelForItsFields<Base>,
                "only a class that derives from Stored has a level for its fields");

 public:
  using StoredClass = Class;
  static constexpr ClassInfo Info{Name.text,
                                  &Base::Info,
                                  InThisRevision({Name.text, Major, Minor}).major,
                                  InThisRevision({Name.text, Major, Minor}).minor,
                                  ClassIdFromName(Name.text),
                                  IsInThisRevision(Name.text)};

  const ClassInfo& GetClassInfo() const override { return Info; }

  // The fields that a class lists, without those of its bases, have a level of their own in the record,
  // behind theirs, and a group of their own for the inspector, ahead of theirs. So has an empty list.
  void Transfer(Record& record) override {
    Base::Transfer(record);
    if constexpr (!std::is_same_v<decltype(&Class::TransferFields), decltype(&Base::TransferFields)>) {
      static_assert(std::is_same_v<decltype(&Class::Transfer), decltype(&Stored::Transfer)>,
                    "a class lists its fields or writes its whole record");
      record.Level(Info);
      static_cast<Class*>(this)->Class::TransferFields(record);
    }
  }
  void DescribeMembers(CMemberVisitor& visitor) override {
    if constexpr (!std::is_same_v<decltype(&Class::DescribeFields), decltype(&Base::DescribeFields)>) {
      static_assert(std::is_same_v<decltype(&Class::DescribeMembers), decltype(&Stored::DescribeMembers)>,
                    "a class lists its fields or describes itself");
      CBase::OpenGroup(visitor, Info);
      static_cast<Class*>(this)->Class::DescribeFields(visitor);
      visitor.Close();
    }
    Base::DescribeMembers(visitor);
  }

  Result AssignTo(CBase* target, ReleaseList& released) override try {
    if (!target) return QV_E_INVALIDARG;
    Class* other = dynamic_cast<Class*>(target);
    if (!other) return QV_E_BADFORMAT;
    return this->Assign(*other, released, [&] {
      const WholeObjects scope;
      *other = static_cast<const Class&>(*this);
    });
  } catch (const std::bad_alloc&) {
    return QV_E_OUTOFMEMORY;
  }

 protected:
  Stored() = default;
  Stored(const Stored&) = default;
  Stored& operator=(const Stored&) = default;

  CBase* Duplicate() const override {
    if constexpr (std::is_abstract_v<Class>) return nullptr;
    else return new Class(static_cast<const Class&>(*this));
  }
  size_t OwnSize() const override { return sizeof(Class); }
};

}  // namespace QV
