#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace QV {

// A channel, or a whole pixel, as a value of its own width. Pixels start at any address.
template <typename T>
T GetChannel(const uint8_t* pixel, size_t channel = 0) {
  T value;
  std::memcpy(&value, pixel + channel * sizeof(T), sizeof(T));
  return value;
}

template <typename T>
void PutChannel(uint8_t* pixel, T value, size_t channel = 0) {
  std::memcpy(pixel + channel * sizeof(T), &value, sizeof(T));
}

}  // namespace QV
