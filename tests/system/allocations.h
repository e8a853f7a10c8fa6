#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::Testing {

// What the engine asks the system for: how often it has done so, and how many times more it gets anything.
inline size_t allocations = 0;
inline size_t allocationsLeft = SIZE_MAX;
inline bool refusesOnce = false;  // and then grants the rest

}  // namespace QV::Testing
