#pragma once

#include <cstddef>
#include <iterator>
#include <memory>
#include <ranges>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/core/base.h"

namespace QV {

class CTamor;

// Remembers a value that an object has of its own while controls put others in its place, frame by frame.
// What somebody else sets in between is the object's own from then on.
// For selectors and texture coordinates: their own values return when the last control goes. All else that
// controls animate takes ShownValues, below, where what is shown then stays.
template <typename T>
class OwnValue {
 public:
  void BeginFrame(T& value, bool restore) {
    isNew = false;
    if (restore) Restore(value);
  }

  void Replace(T& value, const T& replacement) {
    Keep(value);
    value = last = replacement;
    isNew = true;
  }

  // For a value that is changed in place: before it, and after.
  void Keep(const T& value) {
    if (value != last) own = value;
  }
  void Note(const T& value) { last = value; }

  // Undoes what earlier frames have left, unless this one has replaced it.
  void Restore(T& value) {
    if (!isNew && value == last && last != own) value = last = own;
  }

  T& Of(T& value) { return value == last ? own : value; }  // what the object has of its own

  bool IsNew() const { return isNew; }  // replaced in this frame

 private:
  T own{};
  T last{};
  bool isNew = false;
};

// One of the values that controls animate.
template <typename T>
struct AnimatedValue {
  T own{};    // what the object has of its own
  T base{};   // what its controls go on from
  T shown{};  // what they have put in its place

  void NoteSet(const T& present) {
    const auto isEqual = [](const T& a, const T& b) { return a == b; };  // what isn't a number never is
    if (present != shown && (isEqual(present, present) || isEqual(shown, shown)))
      own = base = shown = present;
  }
};

// The values of an object that the controls of one family animate.
class OwnValues {
 public:
  virtual ~OwnValues() = default;
  virtual std::unique_ptr<OwnValues> Copy() const = 0;

  // Before a control writes, and after.
  virtual void NoteSet(CTamor& object) = 0;
  virtual void NoteShown(CTamor& object) = 0;

  // In between, for a control that blends what the object has into what it writes: the next frame goes on
  // from what the object has now, so that the control doesn't feed on its own result.
  void GoOnFrom(CTamor& object) {
    NoteShown(object);
    isBlending = true;
  }

 protected:
  friend class OwnValueList;

  // Brings back what the frame is to go on from: the own values, at an earlier time.
  virtual void Return(CTamor& object, bool isEarlier) = 0;
  // Puts the own values in place of the shown ones for a while, and back.
  virtual void Put(CTamor& object, bool own) = 0;

  bool isBlending = false;
  bool hasBase = false;
};

// Of a family that names the values in question, each of which may be a list:
//
//   using Target = CLight;
//   static auto Fields(CLight& light) { return std::tie(light.Rgb, light.Multiplier); }
template <typename Family>
class OwnValuesOf final : public OwnValues {
 public:
  explicit OwnValuesOf(typename Family::Target& object) { OwnValuesOf::NoteSet(object); }

  std::unique_ptr<OwnValues> Copy() const override { return std::make_unique<OwnValuesOf>(*this); }

  void NoteSet(CTamor& object) override {
    ForEachValue(object, [](const auto& present, auto& value) { value.NoteSet(present); });
  }
  void NoteShown(CTamor& object) override {
    ForEachValue(object, [this](const auto& present, auto& value) {
      if (present == value.shown) return;
      value.shown = present;
      if (!isBlending) value.base = present;
    });
    hasBase |= std::exchange(isBlending, false);
  }

 private:
  template <typename T>
  struct Kept {
    using Type = AnimatedValue<T>;
  };
  template <std::ranges::range T>
  struct Kept<T> {
    using Type = std::vector<AnimatedValue<std::ranges::range_value_t<T>>>;
  };
  template <typename... T>
  static std::tuple<typename Kept<T>::Type...> Start(const std::tuple<T&...>&);

  // With what the object has at present.
  template <typename Visit>
  void ForEachValue(CTamor& object, Visit visit) {
    const auto visitField = [&](auto& present, auto& kept) {
      if constexpr (std::ranges::range<decltype(present)>) {
        kept.resize(std::size(present));
        for (size_t i = 0; i < kept.size(); ++i) visit(present[i], kept[i]);
      } else {
        visit(present, kept);
      }
    };
    const auto visitFields = [&](auto&... present) {
      std::apply([&](auto&... kept) { (visitField(present, kept), ...); }, values);
    };
    std::apply(visitFields, Family::Fields(static_cast<typename Family::Target&>(object)));
  }

  void Return(CTamor& object, bool isEarlier) override {
    hasBase = false;
    ForEachValue(object, [isEarlier](auto& present, auto& value) {
      value.NoteSet(present);
      if (isEarlier) value.base = value.own;
      present = value.shown = value.base;
    });
    if constexpr (requires(typename Family::Target & target) { target.Invalidate(); })
      static_cast<typename Family::Target&>(object).Invalidate();
  }
  void Put(CTamor& object, bool own) override {
    ForEachValue(object, [own](auto& present, auto& value) {
      if (own) value.NoteSet(present);
      present = own ? value.own : value.shown;
    });
  }

  decltype(Start(Family::Fields(std::declval<typename Family::Target&>()))) values;
};

// An object has values of its own, and controls show others in their place. Its own ones return when it is
// evaluated at an earlier time than before, or once some of its controls have come or gone, and a file stores
// them. What somebody else sets in between is the object's own from then on, and so is what is shown when the
// last control goes.
class OwnValueList {
 public:
  OwnValueList() = default;
  OwnValueList(const OwnValueList& other);
  OwnValueList& operator=(const OwnValueList&) = delete;

  template <typename Family>
  OwnValues& Of(typename Family::Target& object) {
    for (const auto& values : list) {
      if (auto* found = dynamic_cast<OwnValuesOf<Family>*>(values.get())) return *found;
    }
    return *list.emplace_back(std::make_unique<OwnValuesOf<Family>>(object));
  }

  void BeginFrame(CTamor& object, bool isEarlier);
  void Put(CTamor& object, bool own);  // while the object is written

 private:
  std::vector<std::unique_ptr<OwnValues>> list;
};

// Around what a control writes into its target.
template <typename Family>
class ShownValues {
 public:
  explicit ShownValues(typename Family::Target& target)
      : target(target), values(target.Own.Make().template Of<Family>(target)) {
    values.NoteSet(target);
  }
  ~ShownValues() { values.NoteShown(target); }
  ShownValues(const ShownValues&) = delete;
  ShownValues& operator=(const ShownValues&) = delete;

 private:
  typename Family::Target& target;
  OwnValues& values;
};

}  // namespace QV
