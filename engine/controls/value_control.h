#pragma once

#include "engine/core/animation/data_control.h"

namespace QV {

// Whether a control's evaluated values go to another control.
enum class PassValues { Never, ToCopies, ByAssignment };

// A data control that evaluates into values of its own, which ApplyData then writes into the target. The
// values are a plain struct that can be compared, with
//
//   using Target = CLight;
//   static auto Fields(CLight& light) { return std::tie(light.Rgb, light.Multiplier); }
//   static CLightValues Of(const CLight& light);
//   void WriteTo(CLight& light) const;
template <typename V, PassValues Pass = PassValues::Never>
class CValueControl : public CDataControl {
 public:
  V Values;  // they stay until the next evaluation, and are not stored

  CValueControl() = default;
  CValueControl(const CValueControl& other) : CDataControl(other) {
    if (Pass == PassValues::ToCopies && other.HasValues()) SetValues(other.Values);
  }
  CValueControl& operator=(const CValueControl& other) {
    CDataControl::operator=(other);
    if (Pass == PassValues::ByAssignment) {
      Values = other.Values;
      evaluated = other.evaluated;
    }
    return *this;
  }

  // Not before they are evaluated or set: a control that never was Active leaves its target alone.
  bool HasValues() const { return evaluated || Values != V(); }
  void SetValues(const V& values) {
    Values = values;
    evaluated = true;
  }

  Result ApplyData() override {
    typename V::Target* target = GetTarget();
    if (!target) return QV_E_INVALIDARG;
    if (!HasValues()) return QV_S_OK;
    const ShownValues<V> shown(*target);
    WriteValues(*target);
    return QV_S_OK;
  }

 protected:
  typename V::Target* GetTarget() const { return GetTargetAs<typename V::Target>(); }
  virtual void WriteValues(typename V::Target& target) { Values.WriteTo(target); }

 private:
  bool evaluated = false;
};

}  // namespace QV
