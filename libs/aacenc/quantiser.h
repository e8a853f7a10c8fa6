#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "libs/aacenc/noiseless.h"

namespace Sonvex {

constexpr int LARGEST_MAGNITUDE = 8191;  // that a stream can carry

// Quantises a channel's spectrum: as exactly as each band deserves, and as coarsely as the bit budget
// demands.
class Quantiser {
 public:
  Quantiser();

  // `energies` are the bands' sums of (line / 256)^2, `ratios` the accepted noise over the energy, times
  // 2^15. Fills all of `result` but its bands; false when not even silence fits the budget.
  bool QuantiseAndCode(std::span<const int32_t, FRAME_LINES> spectrum, std::span<const int64_t> energies,
                       std::span<const int64_t> ratios, int budget, ChannelStream& result) const;

 private:
  struct Band;
  class Channel;

  std::vector<float> reconstruction;  // n^(4/3)
};

}  // namespace Sonvex
