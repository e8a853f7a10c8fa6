#pragma once

#include <cstdint>

namespace QV {

// A new identifier: never 0, and never one that this process has handed out before.
uint64_t QueryUniqueID();

// Gives an identifier back. There are 2^64 of them, so none is ever used again.
inline void ReleaseUniqueID(uint64_t) {}

}  // namespace QV
