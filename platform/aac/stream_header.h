#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace QV {

// What the start of an AAC stream says about it.
struct AacStreamHeader {
  int32_t sampleRate = 0;
  int32_t channels = 0;
  size_t size = 0;                   // up to the first frame
  std::vector<uint8_t> audioConfig;  // the same as an MPEG-4 AudioSpecificConfig; ADTS frames need none
};

// Nothing unless the bytes start with a whole ADIF or ADTS header.
std::optional<AacStreamHeader> ReadAacStreamHeader(std::span<const std::byte> stream);

// With its header; nothing unless the bytes start with one.
std::optional<size_t> GetAdtsFrameSize(std::span<const std::byte> frame);

}  // namespace QV
