#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::Testing {

// What the engine asks the system for: how often it has done so, how many times more it gets anything, and
// how often it gets nothing from then on.
inline size_t allocations = 0;
inline size_t allocationsLeft = SIZE_MAX;
inline size_t refusalsLeft = SIZE_MAX;

}  // namespace QV::Testing
