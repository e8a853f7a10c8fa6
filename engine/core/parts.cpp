#include "engine/core/parts.h"

#include <algorithm>

namespace QV {
namespace {

uint64_t AddSteps(uint64_t a, uint64_t b) {
  return std::min(a + b, uint64_t{1} << 60);
}

}  // namespace

class Walk::Collector final : public Parts {
 public:
  explicit Collector(Walk& walk) : walk(walk) {}

 protected:
  void Strong(CStrongLink& part, unsigned rules) override {
    if (!(rules & Unresolved) || walk.scope != Resolved) Push(part.Object(), rules);
  }
  void Weak(CWeakLink& target, unsigned rules) override {
    if ((rules & Saved) && walk.scope == ToBeSaved) Push(target.Object(), rules);
  }

 private:
  void Push(CBase* object, unsigned rules) {
    if (object) walk.stack.push_back({object, false, rules});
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
      if (scope == Counted && (!(event.rules & Parts::Evaluated) || object->StartsEvaluations()))
        unfolded = AddSteps(unfolded, object->unfolded);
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
    object->unfolded = 1;
    stack.back().done = true;
    if (scope == Started) return event;
    const size_t first = stack.size();
    Collector collector(*this);
    object->ForEachPart(collector);
    if (scope == Counted) {
      for (CBase* part : object->GetRepeatedParts()) stack.push_back({part, false, Parts::Evaluated});
    }
    std::reverse(stack.begin() + static_cast<std::ptrdiff_t>(first), stack.end());
    return event;
  }
  return {nullptr, false};
}

void Walk::Leave(const Event& event) {
  stack.pop_back();
  const auto below =
      static_cast<uint16_t>(std::min(event.object->depthBelow + !(event.rules & Parts::Chained), UINT16_MAX));
  depth = std::max(depth, below);
  if (open.empty()) return;
  CBase& owner = *open.back();
  owner.depthBelow = std::max(owner.depthBelow, below);
  if (event.rules & Parts::Evaluated) owner.unfolded = AddSteps(owner.unfolded, event.object->unfolded);
}

void DropParts(CBase& object) {
  class Dropper final : public Parts {
   protected:
    void Strong(CStrongLink& part, unsigned) override { part.Set(nullptr); }
  } dropper;
  object.ForEachPart(dropper);
}

}  // namespace QV
