#pragma once

#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/core/parts.h"

namespace QV {

// Gathers the objects whose data has to be evaluated. Each object says in ListDataControlled whether it is
// one and where to look further; it is asked once, however many lead to it.
class DataCollector {
 public:
  void Add(CTamor& object) {  // whose base level may have done so
    if (order.empty() || order.back() != &object) order.push_back(&object);
  }

  // Places can be empty, or hold what no control animates.
  void Enter(CBase* part) { walk.Start(dynamic_cast<CTamor*>(part)); }
  void Enter(CTamor* part) { walk.Start(part); }
  template <typename List>
  void EnterAll(const List& parts) {
    for (const auto& part : parts) Enter(part.Get());
  }

 private:
  friend class CTamor;

  void Collect(CTamor& root) {
    walk.Start(&root);
    while (CBase* object = walk.Next()) static_cast<CTamor*>(object)->ListDataControlled(*this);
  }

  std::vector<CTamor*> order;
  Walk walk{Walk::Started};
};

}  // namespace QV
