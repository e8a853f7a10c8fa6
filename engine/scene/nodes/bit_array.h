#pragma once

#include <cstdint>

#include "engine/core/buffer.h"

namespace QV {

class Record;

// Flags packed into words, 32 each. Their owner stores them among its own fields.
class CBitArray {
 public:
  int32_t BitCount = 0;
  CBuffer<uint32_t> Words;  // as many as a file had: not always as many as BitCount needs

  CBitArray() = default;
  CBitArray(const CBitArray&) = default;
  CBitArray& operator=(const CBitArray& other);  // has as many words as it needs

  void Transfer(Record& record);
};

}  // namespace QV
