#include "engine/core/parts.h"

#include <algorithm>

namespace QV {

class Walk::Collector final : public Parts {
 public:
  explicit Collector(Walk& walk) : walk(walk) {}

 protected:
  void Strong(CStrongLink& part, unsigned rules) override { Push(part, rules); }
  void Weak(CWeakLink& target, unsigned rules) override {
    if ((rules & Saved) && walk.scope == ToBeSaved) Push(target, rules);
  }

 private:
  void Push(const CAnyLink& link, unsigned rules) {
    if (link) walk.stack.push_back({link.Object(), false, (rules & Chained) != 0});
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
      open.pop_back();
      Leave(event);
      object->walk = CBase::WalkState::Done;
      return event;
    }
    if (object->walk != CBase::WalkState::None) {
      ring |= object->walk == CBase::WalkState::Open;
      Leave(event);
      continue;
    }
    met.push_back(object);
    open.push_back(object);
    object->walk = CBase::WalkState::Open;
    object->depthBelow = 0;
    stack.back().done = true;
    const size_t first = stack.size();
    Collector collector(*this);
    object->ForEachPart(collector);
    std::reverse(stack.begin() + static_cast<std::ptrdiff_t>(first), stack.end());
    return event;
  }
  return {nullptr, false};
}

void Walk::Leave(const Event& event) {
  stack.pop_back();
  const auto below = static_cast<uint16_t>(std::min(event.object->depthBelow + !event.chained, UINT16_MAX));
  depth = std::max(depth, below);
  if (!open.empty()) open.back()->depthBelow = std::max(open.back()->depthBelow, below);
}

void DropParts(CBase& object) {
  class Dropper final : public Parts {
   protected:
    void Strong(CStrongLink& part, unsigned) override { part.Set(nullptr); }
  } dropper;
  object.ForEachPart(dropper);
}

}  // namespace QV
