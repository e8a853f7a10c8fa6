#include "engine/scene/nodes/bit_array.h"

#include <algorithm>
#include <new>

#include "engine/core/record.h"

namespace QV {

CBitArray& CBitArray::operator=(const CBitArray& other) {
  constexpr size_t bits = 32;
  CBuffer<uint32_t> words;
  const size_t needed = (static_cast<size_t>(std::max(other.BitCount, 0)) + bits - 1) / bits;
  if (words.Set(needed).Failed()) throw std::bad_alloc();
  std::copy_n(other.Words.begin(), std::min(needed, other.Words.size()), words.begin());
  Words = std::move(words);
  BitCount = other.BitCount;
  return *this;
}

void CBitArray::Transfer(Record& record) {
  record.Value(BitCount);
  const size_t count = record.Count(Words.size(), 0);
  if (record.Reading()) Words.Clear();
  record.OptionalElements(Words, count);
}

}  // namespace QV
