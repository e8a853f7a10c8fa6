#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>

#include "engine/core/parts.h"

namespace QV {

// For controls whose evaluation goes through lists: a file could have them evaluated any number of times.

inline constexpr size_t VALUES_PER_STEP = 64;
inline constexpr size_t EMPTY_PLACES_PER_STEP = 8;  // in a list of links

inline constexpr size_t VALUES_PER_VECTOR = 3;
inline constexpr size_t VALUES_PER_MATRIX = 16;
inline constexpr size_t VALUES_PER_MOVED_VERTEX = 2 * VALUES_PER_VECTOR;  // read and written

inline void CountValues(Parts& parts, size_t values) {
  parts.Work(values / VALUES_PER_STEP);
}

// The size of the longest list that the elements are, or have.
template <typename Elements, typename GetList = std::identity>
size_t GetLongestSize(const Elements& elements, GetList list = {}) {
  size_t longest = 0;
  for (const auto& element : elements) longest = std::max(longest, std::invoke(list, element).size());
  return longest;
}

}  // namespace QV
