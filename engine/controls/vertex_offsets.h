#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <span>

#include "engine/core/math/vector.h"
#include "platform/math_functions.h"

namespace QV {

using Positions = std::span<CVector3<float>>;
using PlatformMath::Float4;

// Adds a share of each offset to its position, up to the end of the shorter array. All coordinates fare
// alike, so they go four at once whichever vertices they belong to.
inline void AddOffsets(Positions positions, std::span<const CVector3<float>> offsets, float weight) {
  const size_t count = std::min(positions.size(), offsets.size());
  const size_t grouped = count / 4 * 4;
  std::byte* to = std::as_writable_bytes(positions).data();
  const std::byte* from = std::as_bytes(offsets).data();
#pragma GCC unroll 3
  for (size_t place = 0; place < grouped * sizeof(CVector3<float>); place += sizeof(Float4)) {
    Float4 sum, offset;
    std::memcpy(&sum, to + place, sizeof sum);
    std::memcpy(&offset, from + place, sizeof offset);
    sum += offset * weight;
    std::memcpy(to + place, &sum, sizeof sum);
  }
  for (size_t i = grouped; i < count; ++i) positions[i] += offsets[i] * weight;
}

}  // namespace QV
