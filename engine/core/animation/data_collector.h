#pragma once

#include <set>

#include "engine/core/animation/tamor.h"
#include "engine/core/parts.h"

namespace QV {

// Gathers the objects whose data has to be evaluated. Each object says in ListDataControlled whether it is
// one and where to look further; it is asked once, however many lead to it.
class DataCollector {
 public:
  void Add(CTamor& object) { objects.insert(&object); }

  // Places can be empty, or hold what no control animates.
  void Enter(CBase* part) { walk.Start(dynamic_cast<CTamor*>(part)); }
  template <typename List>
  void EnterAll(const List& parts) {
    for (const auto& part : parts) Enter(part.Get());
  }

 private:
  friend class CTamor;

  explicit DataCollector(std::set<CTamor*>& objects) : objects(objects) {}

  std::set<CTamor*>& objects;
  Walk walk{Walk::Started};
};

}  // namespace QV
