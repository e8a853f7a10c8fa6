#pragma once

#include <cstdint>
#include <span>

namespace Sonvex {

// A code word of the AAC standard with a 1 bit before it, which marks its length.
using CodeWord = uint32_t;

constexpr int ESCAPE = 16;  // in the last codebook a magnitude of 16 or more

// A spectral codebook codes tuples of quantised values. Its index counts through them, the last value
// fastest. Unsigned codebooks hold magnitudes; a sign bit follows for each value that isn't 0.
struct Codebook {
  std::span<const CodeWord> codes;
  int valuesPerTuple, largest;
  bool isSigned;
};

extern const Codebook CODEBOOKS[12];                        // by their number, 1 to 11
extern const std::span<const CodeWord> SCALE_FACTOR_CODES;  // by the difference of two scale factors + 60

// A sampling rate of MPEG-4 and the scale-factor bands of its long window: the first line of each, then 1024.
struct SampleRate {
  int hertz;
  std::span<const uint16_t> bands;
};

extern const SampleRate SAMPLE_RATES[12];  // by their index in stream headers

}  // namespace Sonvex
