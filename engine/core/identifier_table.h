#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace QV {

// Numbers identifiers in the order in which they are met. Neighbouring identifiers, which files are full of,
// stay neighbours in memory.
class IdentifierTable {
 public:
  IdentifierTable();

  // The number of an identifier; a new one gets the next.
  uint32_t Number(uint64_t identifier) {
    if (count * 2 >= slots.size()) Grow();
    Slot* slot = Find(identifier);
    if (slot->number == EMPTY) *slot = {identifier, count++};
    return slot->number;
  }

 private:
  static constexpr uint32_t EMPTY = UINT32_MAX;

  struct [[gnu::packed]] Slot {  // a large file has millions
    uint64_t identifier = 0;
    uint32_t number = EMPTY;
  };

  Slot* Find(uint64_t identifier) {
    // A file can't know the seed, so it can't crowd its identifiers together.
    uint64_t block = (identifier >> 4) ^ seed;
    block = (block ^ (block >> 30)) * 0xBF58476D1CE4E5B9u;
    block = (block ^ (block >> 27)) * 0x94D049BB133111EBu;
    size_t index = ((block ^ (block >> 31)) << 4 | (identifier & 15)) & (slots.size() - 1);
    while (slots[index].number != EMPTY && slots[index].identifier != identifier)
      index = (index + 1) & (slots.size() - 1);
    return &slots[index];
  }
  void Grow();

  uint64_t seed;
  uint32_t count = 0;
  std::vector<Slot> slots;
};

}  // namespace QV
