#pragma once

#include <vector>

#include "engine/core/base.h"

namespace QV {

// What evaluating an object takes, with all that it evaluates below it. A step is as much as finding a key.
// A few bytes can ask for more of them than an integer holds.
struct Steps {
  float End = 0;     // to go through it once, as a question for its end does
  float Frame = 0;   // to bring it to a time
  float Starts = 0;  // what CollectActiveStarts takes beyond End

  Steps& operator+=(const Steps& other) {
    return *this = {End + other.End, Frame + other.Frame, Starts + other.Starts};
  }
};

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
    Evaluated = 128,     // the part's steps are the owner's too, however many owners it has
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
    for (CLink<T>& owner : owners) BackInList(owner);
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

  // Whether what a selector hides is left out, where the selector knows it to be inactive.
  virtual bool SkipsHidden() const { return false; }

  // An object takes one step, and those of its Evaluated parts. A class counts here what it takes beyond
  // that: work of its own, or the steps of parts that it comes to again. Only a load and a save measure.
  virtual bool Measures() const { return false; }
  virtual void Count(const Steps&) {}
  void Work(uint64_t steps) { Count({.End = static_cast<float>(steps), .Frame = static_cast<float>(steps)}); }

  virtual Steps StepsOf(const CBase*) { return {}; }
  template <typename T>
  Steps StepsOf(const std::vector<CPointer<T>>& list) {
    Steps sum;
    if (!Measures()) return sum;
    for (const CPointer<T>& part : list) sum += StepsOf(part);
    return sum;
  }

 protected:
  ~Parts() = default;

  virtual void Strong(CStrongLink& part, unsigned rules) = 0;
  virtual void Weak(CWeakLink&, unsigned) {}
  virtual void Back(CWeakLink&) {}
  virtual void BackInList(CWeakLink& owner) { Back(owner); }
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
    ToBeSaved,  // with the targets of Saved links
    Resolved,   // without Unresolved parts
    Shown,      // without what selectors hide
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
    CBase* object;  // null at the end
    bool done;      // false on meeting the object, true when all below it has been met
  };
  Event NextEvent();

  // The next object that is met, null at the end.
  CBase* Next() {
    Event event = NextEvent();
    while (event.done) event = NextEvent();
    return event.object;
  }

 private:
  class Collector;

  Scope scope;
  std::vector<Event> stack;
  std::vector<CBase*> met;
};

// Takes away all that hangs below an object, as far as the object owns it.
void DropParts(CBase& object);

}  // namespace QV
