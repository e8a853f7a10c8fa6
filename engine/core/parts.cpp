#include "engine/core/parts.h"

#include <algorithm>

namespace QV {

class Walk::Collector final : public Parts {
 public:
  explicit Collector(Walk& walk) : walk(walk) {}

 protected:
  void Strong(CStrongLink& part, unsigned) override { Push(part); }
  void Weak(CWeakLink& target, unsigned rules) override {
    if ((rules & Saved) && walk.scope == ToBeSaved) Push(target);
  }

 private:
  void Push(const CAnyLink& link) {
    if (link) walk.stack.push_back({link.Object(), false});
  }

  Walk& walk;
};

Walk::~Walk() {
  for (CBase* object : met) object->walk = CBase::WalkState::None;
}

Walk::Event Walk::NextEvent() {
  while (!stack.empty()) {
    const Event event = stack.back();
    CBase* object = event.object;
    if (event.done) {
      stack.pop_back();
      object->walk = CBase::WalkState::Done;
      return event;
    }
    if (object->walk != CBase::WalkState::None) {
      ring |= object->walk == CBase::WalkState::Open;
      stack.pop_back();
      continue;
    }
    object->walk = CBase::WalkState::Open;
    met.push_back(object);
    stack.back().done = true;
    const size_t first = stack.size();
    Collector collector(*this);
    object->ForEachPart(collector);
    std::reverse(stack.begin() + static_cast<std::ptrdiff_t>(first), stack.end());
    return event;
  }
  return {nullptr, false};
}

void DropParts(CBase& object) {
  class Dropper final : public Parts {
   protected:
    void Strong(CStrongLink& part, unsigned) override { part.Set(nullptr); }
  } dropper;
  object.ForEachPart(dropper);
}

}  // namespace QV
