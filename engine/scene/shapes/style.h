#pragma once

#include "engine/core/stored.h"

namespace QV {

// A stored class with values that controls animate in runtime copies, which renderers use. An assignment
// makes them equal to the stored values again.
template <typename Class, typename Base, FixedString Name, int32_t Major, int32_t Minor>
class Style : public Stored<Class, Base, Name, Major, Minor> {
 public:
  Result AssignTo(CBase* target, ReleaseList& released) override {
    const Result result = Stored<Class, Base, Name, Major, Minor>::AssignTo(target, released);
    if (result.Ok()) static_cast<Class*>(target)->ResetRuntimeValues();
    return result;
  }

 protected:
  void BeginFrame(bool isEarlier) override {
    Base::BeginFrame(isEarlier);
    if (isEarlier) this->ForgetControls();
  }
  void ForgetControls() override { static_cast<Class*>(this)->ResetRuntimeValues(); }
};

}  // namespace QV
