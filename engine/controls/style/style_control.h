#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/controls/keys.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/math/quaternion.h"

namespace QV {

// A control of a 2D shape, which goes from the values of one key to those of the next and writes them into
// the runtime members of its target. The values are a plain struct that lists them in stored order:
//
//   static void ForEachField(auto visit) { visit(u"Weight", &CStyleWeight::Weight); }
template <typename Class, FixedString Name, FixedString KeyName, typename Values>
class CStyleControl : public Stored<Class, CDataControl, Name, 1, 2> {
 public:
  struct Key : StoredKey<Key, CTransitionKey, Name, KeyName>, Values {
    float TransitionTime = 0;  // has no effect, nor has TransitionStrength

    static void ForEachField(auto visit) {
      Values::ForEachField(visit);
      visit(u"TransitionTime", &Key::TransitionTime);
    }
  };

  std::vector<Key> Keys;  // in the order of their times
  Unassigned<int32_t> LastIndex = 0;

  void TransferFields(Record& record) override {
    TransferOwnFields(record);
    if (record.Since(1, 2)) return record.Keys(Keys);

    KeyColumns columns(record, Keys);
    columns.Times(1, 1);
    Values::ForEachField([&](auto, auto field) { columns.Value(field); });
    columns.Value(&Key::TransitionTime);
    columns.Value(&Key::TransitionType);
  }

  Time GetEndTime() const override { return GetLatestKeyTime(Keys); }

  // Without keys it no longer shows anything.
  uint64_t SumSources() const override { return Keys.empty() ? 0 : CDataControl::SumSources(); }

 protected:
  // What is stored ahead of the keys.
  virtual void TransferOwnFields(Record&) {}

  // At a time of the control's own; none without keys.
  std::optional<Values> InterpolateKeys(Time local) {
    const auto keys = FindKeysAround(local, Keys, LastIndex.value);
    if (!keys) return std::nullopt;
    evaluated = true;
    const float eased = EaseValue(keys.Fraction, keys.Next->TransitionType, 50);
    Values values;
    Values::ForEachField(
        [&](auto, auto field) { values.*field = Mix(keys.Previous->*field, keys.Next->*field, eased); });
    return values;
  }

  // For ApplyData: a control without keys writes nothing, nor does one that never was Active.
  template <typename Target, typename Write>
  Result WriteInto(Write write) const {
    if (Keys.empty()) return QV_S_FALSE;
    Target* target = this->template GetTargetAs<Target>();
    if (!target) return QV_E_INVALIDARG;
    if (evaluated) write(*target);
    return QV_S_OK;
  }

  // Each control has its own words for the transitions. A type that has a name shows when there is none.
  void DescribeKeyList(CMemberVisitor& visitor, std::u16string_view timeName, std::u16string_view typeName) {
    for (uint32_t index = 0; index < Keys.size(); ++index) {
      Key& key = Keys[index];
      visitor.OpenElement(index);
      key.CTimeKey::DescribeMembers(visitor);
      Values::ForEachField([&](auto name, auto field) { visitor.Member(name, &(key.*field)); });
      visitor.Member(timeName, &key.TransitionTime);
      if (!typeName.empty() && key.TransitionType < ETransitionType::TT_LINEAR)
        visitor.TextMember(typeName, u"TT_NONE");
      else visitor.EnumMember(typeName, key.TransitionType, TRANSITION_NAMES);
      visitor.Close();
    }
  }

 private:
  template <typename T>
  static T Mix(const T& a, const T& b, float t) {
    return a + (b - a) * t;
  }
  static CColor Mix(const CColor& a, const CColor& b, float t) { return LerpColor(a, b, t); }
  static CQuaternion Mix(const CQuaternion& a, const CQuaternion& b, float t) {
    return QuaternionSlerp(a, b, t);
  }

  Unassigned<bool> evaluated = false;
};

}  // namespace QV
