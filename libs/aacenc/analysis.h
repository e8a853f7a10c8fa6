#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "libs/aacenc/code_tables.h"
#include "libs/aacenc/transform.h"

namespace Sonvex {

constexpr int MAX_BANDS = 51;
constexpr int64_t MASKED_RATIO = 1073741;  // more noise than any band's signal: it needs no care

// Decides how much noise the ear accepts in each scale-factor band of a frame. The bands are the partitions
// of the model; their tables follow from the sampling rate.
class AnalysisModel {
 public:
  // What is remembered of one channel: the thresholds of the frame before.
  struct History {
    std::array<int64_t, MAX_BANDS> thresholds;
    History() { thresholds.fill(0x2D0000); }
  };

  AnalysisModel(const SampleRate& rate, int bandwidth);

  // For each band the accepted noise energy over the signal's energy, times 2^14, up to MASKED_RATIO; 0 for a
  // silent band.
  void AnalyseChannel(std::span<const int16_t, WINDOW_SAMPLES> samples, History& history,
                      std::span<int64_t> ratios) const;

 private:
  struct Partition {
    int firstLine, lastLine;  // both belong to it; neighbours share a line
    int64_t quiet;            // the least threshold
    int firstNeighbour;
    std::vector<int32_t> weights;  // Q15: what spreads here from the neighbours, in sum 1
  };
  using Powers = std::array<int64_t, FRAME_LINES>;

  void MakePartitions(const SampleRate& rate);
  void ComputePowers(std::span<const int16_t, WINDOW_SAMPLES> samples, Powers& powers) const;
  int ThresholdFactor(const Powers& powers) const;

  FixedFft fft;
  std::vector<int32_t> window;
  std::vector<Complex> roots;
  std::vector<Partition> partitions;
  int lineCount;  // lines within the bandwidth
};

}  // namespace Sonvex
