#pragma once

#include <vector>

#include "engine/core/base.h"

namespace QV {

// To whom a class lists its links, in ForEachPart:
//
//   void CSpatial::ForEachPart(Parts& parts) {
//     CTamor::ForEachPart(parts);  // base levels first
//     parts.Own(SubObject);        // hangs below this object
//     parts.Owner(Parent);         // the link back up
//   }
class Parts {
 public:
  // Where a link departs from what is usual for its kind.
  enum Rule : unsigned {
    SharedByCopy = 1,    // CreateCopy leaves the part in the copy
    SharedByClone = 2,   // a clone shares the part in place of having one of its own
    Unowned = 4,         // enumerated as not owned
    Unmerged = 8,        // a marked part doesn't mark its owner
    Saved = 16,          // a weak link whose target is saved too
    NullIfOutside = 32,  // a weak link that a clone drops when its target was not cloned too
    Chained = 64,        // the next object of a chain, which may be long: it lies no deeper than this one
    Evaluated = 128,     // evaluation recurses into the part, however many owners have done so before
    Unresolved = 256,    // ResolveNames doesn't enter the part
  };

  // What hangs below the object: searched, marked, registered and cloned with it.
  template <typename T>
  void Own(CPointer<T>& part, unsigned rules = 0) {
    Strong(part, rules);
  }
  template <typename T>
  void Own(std::vector<CPointer<T>>& list, unsigned rules = 0) {
    if (Empties(rules)) list.clear();
    for (CPointer<T>& part : list) Strong(part, rules);
  }

  // What others own. A clone's links are turned to the copies of their targets afterwards.
  template <typename T>
  void Refer(CLink<T>& target, unsigned rules = 0) {
    Weak(target, rules);
  }
  template <typename T>
  void Refer(std::vector<CLink<T>>& targets, unsigned rules = 0) {
    for (CLink<T>& target : targets) Weak(target, rules);
  }

  // Who has the object below it. A copy has no owner before somebody takes it.
  template <typename T>
  void Owner(CLink<T>& owner) {
    Back(owner);
  }
  template <typename T>
  void Owner(std::vector<CLink<T>>& owners) {
    for (CLink<T>& owner : owners) Back(owner);
    std::erase_if(owners, [](const CLink<T>& owner) { return !owner; });
  }

  // Records that have links among other values; a plain copy starts without any.
  template <typename List, typename Visit>
  void Each(List& list, Visit visit) {
    Values(list);
    for (auto& element : list) visit(element);
  }

  // The same without any links.
  template <typename List>
  void Values(List& list) {
    if (Empties(0)) list.clear();
  }

  // The steps that evaluating the object takes beyond the one that is usual. A step is as much as finding a
  // key, or as adding up so many values.
  static constexpr uint64_t VALUES_PER_STEP = 64;
  virtual void Work(uint64_t /*steps*/) {}

 protected:
  ~Parts() = default;

  virtual void Strong(CStrongLink& part, unsigned rules) = 0;
  virtual void Weak(CWeakLink&, unsigned) {}
  virtual void Back(CWeakLink&) {}
  virtual bool Empties(unsigned) const { return false; }
};

// Shows a visitor the parts that are listed to it.
class PartEnumerator final : public Parts {
 public:
  explicit PartEnumerator(CSubObjectVisitor& visitor) : visitor(visitor) {}

 protected:
  void Strong(CStrongLink& part, unsigned rules) override {
    visitor.Visit(part.Object(), !(rules & Unowned));
  }

 private:
  CSubObjectVisitor& visitor;
};

// Goes through an object and all that hangs below it: owners first, and each object once, whoever shares it.
// While it lasts no other walk may meet the same objects.
class Walk {
 public:
  enum Scope {
    Owned,
    Measured,   // the same, with Depth and Unfolded
    ToBeSaved,  // with the targets of Saved links
    Resolved,   // without Unresolved parts
    Started     // nothing but the roots
  };

  explicit Walk(Scope scope = Owned) : scope(scope) {}
  explicit Walk(CBase* root) : Walk(Owned) { Start(root); }
  ~Walk();
  Walk(const Walk&) = delete;
  Walk& operator=(const Walk&) = delete;

  // Goes on at a root, once the walk below the last one has ended.
  void Start(CBase* root) {
    if (root) stack.push_back({root, false});
  }

  struct Event {
    CBase* object;       // null at the end
    bool done;           // false on meeting the object, true when all below it has been met
    unsigned rules = 0;  // of the link that led to it
  };
  Event NextEvent();

  // The next object that is met, null at the end.
  CBase* Next() {
    Event event = NextEvent();
    while (event.done) event = NextEvent();
    return event.object;
  }

  // Whether an object was found below itself.
  bool HasMetRing() const { return ring; }

  // How many objects lie below each other at the most, each chain counting as one.
  uint16_t Depth() const { return depth; }

  // How many steps it may take to evaluate all that was met, where each owner of a part evaluates it anew.
  uint64_t Unfolded() const { return unfolded; }

 private:
  class Collector;

  void Measure(const Event& event);

  Scope scope;
  bool ring = false;
  uint16_t depth = 0;
  uint64_t unfolded = 0;
  std::vector<Event> stack;
  std::vector<CBase*> open;  // the present object and those above it
  std::vector<CBase*> met;
};

// Takes away all that hangs below an object, as far as the object owns it.
void DropParts(CBase& object);

}  // namespace QV
