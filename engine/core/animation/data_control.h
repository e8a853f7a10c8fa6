#pragma once

#include "engine/core/animation/control.h"

namespace QV {

// The base of the controls that animate anything but a transform.
class CDataControl : public Stored<CDataControl, CControl, "CDataControl", 2, 0> {
 public:
  void Transfer(Record& record) override;
  Result UpdateControls(Time) override { return QV_S_FALSE; }
  Result ApplyTransform() override { return QV_S_FALSE; }
  bool IsDataControl() const override { return true; }
};

// What a control writes is no change of what is stored: the target's Modified flag ends as it was.
class KeepModified {
 public:
  explicit KeepModified(CBase& target) : target(target), modified(target.Modified) {}
  ~KeepModified() { target.Modified = modified; }
  KeepModified(const KeepModified&) = delete;
  KeepModified& operator=(const KeepModified&) = delete;

 private:
  CBase& target;
  bool modified;
};

}  // namespace QV
