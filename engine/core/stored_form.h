#pragma once

#include <array>
#include <bit>
#include <optional>
#include <type_traits>
#include <variant>

#include "engine/core/record.h"
#include "engine/core/revision.h"

namespace QV {

// For a value that the older revision stores in another form, from which it doesn't come back to the bit. The
// form that was read is kept, and written again while the value is what it gave. The newer revision never
// writes such forms: there this takes no room.
template <typename Form>
class StoredForm {
 public:
  template <typename Value, typename ToForm, typename FromForm>
  Form Of(const Value& value, ToForm toForm, FromForm fromForm) const {
    if constexpr (OLDER_REVISION) {
      using Bits = std::array<std::byte, sizeof(Value)>;  // what is no number equals itself too
      if (read && std::bit_cast<Bits>(fromForm(*read)) == std::bit_cast<Bits>(value)) return *read;
    }
    return toForm(value);
  }

  void Keep(const Form& form) {
    if constexpr (OLDER_REVISION) read = form;
  }

  template <typename Value, typename ToForm, typename FromForm>
  void Transfer(Record& record, Value& value, ToForm toForm, FromForm fromForm) {
    Form form = record.Reading() ? Form{} : Of(value, toForm, fromForm);
    record.Value(form);
    if (!record.Reading()) return;
    Keep(form);
    value = fromForm(form);
  }

 private:
  [[no_unique_address]] std::conditional_t<OLDER_REVISION, std::optional<Form>, std::monostate> read = {};
};

}  // namespace QV
