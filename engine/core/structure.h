#pragma once

#include <cstdint>
#include <functional>
#include <ranges>
#include <vector>

#include "engine/core/parts.h"

namespace QV {

// Whether objects hang together in a way that a file may have: a load and a save both ask here.
class Structure final : Parts {
 public:
  // The objects and all below them. It takes a single pass where owners stand before their parts.
  template <typename Objects, typename GetObject = std::identity>
  explicit Structure(const Objects& objects, GetObject get = {}) {
    entries.reserve(objects.size());
    for (const auto& object : std::views::reverse(objects)) {
      if (bounded) Add(std::invoke(get, object));
    }
  }

  // An object below itself would never be released, and no walk could rely on an order. Objects that lie too
  // deep would overflow the stack when they are evaluated.
  bool IsBounded() const { return bounded; }

  // Besides, a frame takes no longer than so many stored bytes can account for. With parts that are shared
  // layer upon layer it would take for ever.
  bool IsSound(uint64_t storedSize) const;

 private:
  struct Entry {
    const CBase* object = nullptr;
    Steps steps = {};
    uint16_t depth = 0;          // of what lies below, each chain counting as one
    bool measured : 1 = false;   // else it waits for its parts
    bool evaluated : 1 = false;  // by an owner
    bool held : 1 = false;       // by an owner that leaves evaluating it to others
  };

  void Add(CBase* object);
  bool Measure(CBase& object);
  Entry* Find(const CBase* object);

  void Strong(CStrongLink& part, unsigned rules) override;
  bool Measures() const override { return true; }
  void Count(const Steps& steps) override { present->steps += steps; }
  Steps StepsOf(const CBase* part) override;

  std::vector<Entry> entries;
  std::vector<CBase*> waiting;  // parts above their owners
  Entry* present = nullptr;
  bool bounded = true;
};

}  // namespace QV
