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

  void Work(uint64_t steps) override {
    if (walk.scope == Measured) walk.open.back()->unfolded += steps;
  }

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
      stack.pop_back();
      if (scope == Measured) Measure(event);
      object->walk = CBase::WalkState::Done;
      return event;
    }
    if (object->walk != CBase::WalkState::None) {
      ring |= object->walk == CBase::WalkState::Open;
      stack.pop_back();
      if (scope == Measured) Measure(event);
      continue;
    }
    met.push_back(object);
    object->walk = CBase::WalkState::Open;
    if (scope == Measured) {
      open.push_back(object);
      object->depthBelow = 0;
      object->unfolded = 1;
    }
    stack.back().done = true;
    if (scope == Started) return event;
    const size_t first = stack.size();
    Collector collector(*this);
    object->ForEachPart(collector);
    if (scope == Measured) {
      for (CBase* part : object->GetRepeatedParts()) stack.push_back({part, false, Parts::Evaluated});
    }
    std::reverse(stack.begin() + static_cast<std::ptrdiff_t>(first), stack.end());
    return event;
  }
  return {nullptr, false};
}

// Adds an object to its owner, when all below it is known.
void Walk::Measure(const Event& event) {
  constexpr int deepest = (1 << 14) - 1;
  const CBase& object = *event.object;
  const bool evaluated = event.rules & Parts::Evaluated;
  const auto below =
      static_cast<uint16_t>(std::min(object.depthBelow + !(event.rules & Parts::Chained), deepest));
  depth = std::max(depth, below);
  if (event.done) open.pop_back();
  if (event.done && (!evaluated || object.StartsEvaluations()))
    unfolded = AddSteps(unfolded, object.unfolded);
  if (open.empty()) return;

  CBase& owner = *open.back();
  if (below > owner.depthBelow) owner.depthBelow = below;
  if (evaluated) owner.unfolded = AddSteps(owner.unfolded, object.unfolded);
}

void DropParts(CBase& object) {
  class Dropper final : public Parts {
   protected:
    void Strong(CStrongLink& part, unsigned) override { part.Set(nullptr); }
  } dropper;
  object.ForEachPart(dropper);
}

}  // namespace QV
