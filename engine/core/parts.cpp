#include "engine/core/parts.h"

#include <algorithm>

namespace QV {

class Walk::Collector final : public Parts {
 public:
  explicit Collector(Walk& walk) : walk(walk) {}

  bool SkipsHidden() const override { return walk.scope == Shown; }

 protected:
  void Strong(CStrongLink& part, unsigned rules) override {
    if (!(rules & Unresolved) || walk.scope != Resolved) Push(part.Object());
  }
  void Weak(CWeakLink& target, unsigned rules) override {
    if ((rules & Saved) && walk.scope == ToBeSaved) Push(target.Object());
  }

 private:
  void Push(CBase* object) {
    if (object) walk.stack.push_back({object, false});
  }

  Walk& walk;
};

Walk::~Walk() {
  for (CBase* object : met) object->isWalked = false;
}

Walk::Event Walk::NextEvent() {
  while (!stack.empty()) {
    CBase* object = stack.back().object;
    const bool done = stack.back().done;
    if (done || object->isWalked) {
      stack.pop_back();
      if (done) return {object, true};
      continue;
    }
    met.push_back(object);
    object->isWalked = true;
    stack.back().done = true;
    if (scope == Started) return {object, false};
    const size_t first = stack.size();
    Collector collector(*this);
    object->ForEachPart(collector);
    std::reverse(stack.begin() + static_cast<std::ptrdiff_t>(first), stack.end());
    return {object, false};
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
