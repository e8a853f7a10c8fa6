#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>

#include "engine/core/parts.h"

namespace QV {

// For controls whose evaluation goes through lists: a file could have them evaluated any number of times.

inline void CountValues(Parts& parts, size_t values) {
  parts.Work(values / Parts::VALUES_PER_STEP);
}

// The size of the longest list that the elements are, or have.
template <typename Elements, typename GetList = std::identity>
size_t GetLongestSize(const Elements& elements, GetList list = {}) {
  size_t longest = 0;
  for (const auto& element : elements) longest = std::max(longest, std::invoke(list, element).size());
  return longest;
}

}  // namespace QV
