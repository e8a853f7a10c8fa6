#pragma once

#include "engine/core/animation/control.h"

namespace QV {

// The base of the controls that animate anything but a transform.
class CDataControl : public Stored<CDataControl, CControl, "CDataControl", 2, 0> {
 public:
  void TransferFields(Record&) override {}
  Result UpdateControls(Time) override { return QV_S_FALSE; }
  Result ApplyTransform() override { return QV_S_FALSE; }
  bool IsDataControl() const override { return true; }
};

// Has a value end as it was, whatever it is meanwhile.
template <typename T>
class KeepValue {
 public:
  explicit KeepValue(T& value) : value(value), kept(value) {}
  ~KeepValue() { value = kept; }
  KeepValue(const KeepValue&) = delete;
  KeepValue& operator=(const KeepValue&) = delete;

 private:
  T& value;
  const T kept;
};

// What a control writes is no change of what is stored.
class KeepModified : KeepValue<bool> {
 public:
  explicit KeepModified(CBase& target) : KeepValue(target.Modified) {}
};

}  // namespace QV
