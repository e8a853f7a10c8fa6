#pragma once

#include <utility>
#include <vector>

#include "engine/core/animation/tamor.h"
#include "engine/core/parts.h"

namespace QV {

// Controls that are simulated together, with what they share. Each of them holds the set; the set only knows
// them, and one that is destroyed leaves an empty place.
template <typename T>
class CControlSet : public CTamor {
 public:
  std::vector<CLink<T>> Members;

  void AddMember(T* control) {
    Members.emplace_back(control);
    NoteChange();
  }

  void ForEachPart(Parts& parts) override {
    CTamor::ForEachPart(parts);
    parts.Refer(Members);
  }
  bool HasContent() override { return !Members.empty() || CTamor::HasContent(); }

 protected:
  void NoteChange() { Modified = changed.value = true; }
  void NoteNewTarget() { changed = true; }  // which isn't stored here

  // Whether the members, or the targets that were noted, are others than at the last call.
  bool TakeChange() { return std::exchange(changed, false); }

  Result RemapReferences(const PointerMap& map) override {
    changed = true;
    return CTamor::RemapReferences(map);
  }

 private:
  Renewed<bool, true> changed;
};

}  // namespace QV
