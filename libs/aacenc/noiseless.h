#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "libs/aacenc/bit_writer.h"
#include "libs/aacenc/transform.h"

namespace Sonvex {

constexpr int CODED_BANDS = 40;

// The codebook of a band, 0 when all its values are 0, and how many bits the values take in it.
struct BandCode {
  int codebook, bits;
};

// What a frame carries of one channel.
struct ChannelStream {
  std::span<const uint16_t> bands;  // the first line of each band
  std::array<int16_t, FRAME_LINES> values;
  std::array<BandCode, CODED_BANDS> codes;
  std::array<int, CODED_BANDS> scaleFactors;

  std::span<const int16_t> BandValues(int band) const {
    return std::span(values).subspan(bands[band], bands[band + 1] - bands[band]);
  }
  int GlobalGain() const;
};

// The cheaper of the two codebooks made for the band's largest magnitude.
BandCode ChooseCode(std::span<const int16_t> values, int largest);

void WriteSections(BitWriter& writer, const ChannelStream& channel);
void WriteScaleFactors(BitWriter& writer, const ChannelStream& channel);
void WriteChannelStream(BitWriter& writer, const ChannelStream& channel);

}  // namespace Sonvex
