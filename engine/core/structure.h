#pragma once

#include <cstdint>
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
    for (const auto& object : std::views::reverse(objects)) Add(std::invoke(get, object));
  }

  // An object below itself would never be released, and no walk could rely on an order. Objects that lie too
  // deep would overflow the stack when they are evaluated.
  bool IsBounded() const { return bounded; }

  // Besides, a frame takes no longer than so many stored bytes can account for. With parts that are shared
  // layer upon layer it would take for ever.
  bool IsSound(uint64_t storedSize) const;

 private:
  struct Entry {
    const CBase* object;
    Steps steps = {};
    uint16_t depth = 0;      // of what lies below, each chain counting as one
    bool measured = false;   // else it waits for its parts
    bool evaluated = false;  // by an owner
    bool held = false;       // by an owner that leaves evaluating it to others
  };

  void Add(CBase* root);
  Entry* Find(const CBase* object);

  void Strong(CStrongLink& part, unsigned rules) override;
  bool Measures() const override { return true; }
  void Count(const Steps& steps) override { present.steps += steps; }
  Steps StepsOf(const CBase* part) override;

  std::vector<Entry> entries;
  std::vector<CBase*> waiting;  // parts above their owners
  Entry present{nullptr};
  bool bounded = true;
};

}  // namespace QV
