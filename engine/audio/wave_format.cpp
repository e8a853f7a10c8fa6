#include "engine/audio/wave_format.h"

#include <cstring>

namespace QV {

int16_t ReadSample(const std::byte* sample, uint32_t size) {
  if (size == 1) return static_cast<int16_t>((std::to_integer<int>(*sample) - 128) * 256);
  if (size == 4) {
    int32_t value;
    std::memcpy(&value, sample, sizeof value);
    return static_cast<int16_t>(value / 65536);
  }
  int16_t upper;
  std::memcpy(&upper, sample + size - sizeof upper, sizeof upper);
  return upper;
}

void WriteSample(std::byte* sample, uint32_t size, int16_t value) {
  if (size == 1) {
    *sample = static_cast<std::byte>(value / 256 + 128);
    return;
  }
  std::memset(sample, 0, size - sizeof value);
  std::memcpy(sample + size - sizeof value, &value, sizeof value);
}

}  // namespace QV
