/*
 * Seeds the hash table once per process and rehashes it at twice the size, which keeps the size a
 * power of two for Find's mask.
 */
#include "engine/core/identifier_table.h"

#include <random>
#include <utility>

namespace QV {

IdentifierTable::IdentifierTable() : slots(64) {
  static const uint64_t processSeed = std::random_device{}() * 0x9E3779B97F4A7C15u;
  seed = processSeed;
}

void IdentifierTable::Grow() {
  const std::vector<Slot> old = std::exchange(slots, std::vector<Slot>(slots.size() * 2));
  for (const Slot& slot : old) {
    if (slot.number != EMPTY) *Find(slot.identifier) = slot;
  }
}

}  // namespace QV
