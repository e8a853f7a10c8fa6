#include "engine/core/structure.h"

#include <algorithm>

namespace QV {
namespace {

constexpr uint16_t MOST_LEVELS = 4096;
constexpr double STEPS_OF_ANY_FILE = 1 << 22;
constexpr double STEPS_PER_BYTE = 32;

}  // namespace

bool Structure::IsSound(uint64_t storedSize) const {
  double steps = 0;
  for (const Entry& entry : entries) {
    if (entry.held || !entry.evaluated) steps += entry.steps.Frame;
  }
  return bounded && steps <= STEPS_OF_ANY_FILE + STEPS_PER_BYTE * static_cast<double>(storedSize);
}

// An object that lists parts which aren't measured yet is asked again after them. One that nobody owns is
// about to go.
void Structure::Add(CBase* object) {
  if (object->References() == 0 || Measure(*object)) return;
  waiting.insert(waiting.begin(), object);
  while (bounded && !waiting.empty()) {
    if (Measure(*waiting.back())) waiting.pop_back();
  }
}

bool Structure::Measure(CBase& object) {
  present = Find(&object);
  if (present && present->measured) return true;
  if (!present) {
    object.place = entries.size();
    present = &entries.emplace_back();
    present->object = &object;
  }
  const size_t before = waiting.size();
  present->steps = {.End = 1, .Frame = 1};
  object.ForEachPart(*this);
  bounded &= present->depth < MOST_LEVELS;
  return present->measured = waiting.size() == before;
}

// The place may be left over from another time.
Structure::Entry* Structure::Find(const CBase* object) {
  const bool isKnown = object->place < entries.size() && entries[object->place].object == object;
  return isKnown ? &entries[object->place] : nullptr;
}

void Structure::Strong(CStrongLink& part, unsigned rules) {
  if (!part) return;
  part.Object()->isPart = true;
  Entry* entry = Find(part.Object());
  if (!entry) return waiting.push_back(part.Object());
  bounded &= entry->measured;
  present->depth = std::max(present->depth, static_cast<uint16_t>(entry->depth + !(rules & Chained)));
  if (rules & Evaluated) {
    entry->evaluated = true;
    Count({.End = entry->steps.End, .Frame = entry->steps.Frame});
  } else {
    entry->held = true;
  }
}

Steps Structure::StepsOf(const CBase* part) {
  const Entry* entry = part ? Find(part) : nullptr;
  return entry ? entry->steps : Steps();
}

}  // namespace QV
