#pragma once

#include <cstddef>
#include <cstdint>

namespace QV {

inline constexpr uint16_t WAVE_FORMAT_UNKNOWN = 0;
inline constexpr uint16_t WAVE_FORMAT_PCM = 1;

// How samples are laid out, as WAVE files and content files store it. A frame has a sample for each channel.
struct WaveFormat {
  uint16_t FormatTag = WAVE_FORMAT_UNKNOWN;
  uint16_t Channels = 0;
  uint32_t SamplesPerSec = 0;
  uint32_t AvgBytesPerSec = 0;
  uint16_t BlockAlign = 0;
  uint16_t BitsPerSample = 0;

  static constexpr WaveFormat Pcm(uint32_t rate, uint16_t bits, uint16_t channels) {
    const auto align = static_cast<uint16_t>(channels * ((bits + 7) / 8));
    return {WAVE_FORMAT_PCM, channels, rate, rate * align, align, bits};
  }

  // A sample of 12 or 20 bits stands in the upper ones of whole bytes.
  constexpr uint32_t SampleSize() const { return (BitsPerSample + 7u) / 8; }
  constexpr uint32_t FrameSize() const { return Channels * SampleSize(); }
  constexpr size_t CountFrames(size_t bytes) const { return FrameSize() ? bytes / FrameSize() : 0; }

  // Whether the samples are whole numbers of up to 32 bits: those that can be converted.
  constexpr bool IsPlainPcm() const {
    return FormatTag <= WAVE_FORMAT_PCM && BitsPerSample <= 32 && FrameSize() != 0 && SamplesPerSec != 0;
  }

  friend constexpr bool operator==(const WaveFormat&, const WaveFormat&) = default;
};
static_assert(sizeof(WaveFormat) == 16);

// A sample of 1 to 4 bytes on the scale of 16 bits.
int16_t ReadSample(const std::byte* sample, uint32_t size);
void WriteSample(std::byte* sample, uint32_t size, int16_t value);

}  // namespace QV
