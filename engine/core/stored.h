#pragma once

#include <algorithm>
#include <cstddef>
#include <new>
#include <type_traits>

#include "engine/core/base.h"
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
 public:
  static constexpr ClassInfo Info{Name.text,
                                  &Base::Info,
                                  InThisRevision({Name.text, Major, Minor}).major,
                                  InThisRevision({Name.text, Major, Minor}).minor,
                                  ClassIdFromName(Name.text),
                                  IsInThisRevision(Name.text)};

  const ClassInfo& GetClassInfo() const override { return Info; }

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
