#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/audio/wave_format.h"
#include "engine/core/buffer.h"
#include "engine/core/load_allowance.h"

// Samples to a whole AAC stream and back, in memory. What comes back is aligned with what went in, has 16
// bits, and is filled up with silence to a whole frame of 1024 samples.
namespace QV {

enum class EAacHeader : int32_t { Adif, Adts };

// The profile, the tools and the option are Sonvex's; the last makes the last channel one for low
// frequencies.
struct AacSettings {
  int32_t BitRate = 128000;  // of all channels together
  int32_t Profile = 1;
  EAacHeader Header = EAacHeader::Adif;
  int32_t Tools = 0;
  int32_t Option = 0;
};

// QV_E_FAIL for what Sonvex can't take: other than plain PCM, an odd rate, too many channels.
Result EncodeAac(const WaveFormat& format, std::span<const std::byte> samples, const AacSettings& settings,
                 std::vector<std::byte>& stream, std::string* message = nullptr);

// Up to the first frame that is damaged; QV_E_INVALIDARG when the header is. QV_E_NOTSUPPORTED when the
// machine has no decoder, and QV_S_FALSE when the allowance runs out: then the header is sound and gives the
// format, and there are no samples.
Result DecodeAac(std::span<const std::byte> stream, WaveFormat& format, CBuffer<std::byte>& samples,
                 LoadAllowance* allowance = nullptr, std::string* message = nullptr);

}  // namespace QV
