#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "engine/image/pixel_access.h"
#include "engine/image/pixel_buffer.h"

// Small pictures for tests, and what is in them.
namespace QV::Testing {

// A picture whose rows hold the channels that are given, one pixel after the other.
template <typename Channel = uint8_t>
CPixelBuffer MakePicture(EPixelFormat format, int32_t width, int32_t height,
                         const std::vector<Channel>& channels, EPixelStorage storage = PS_HEAP) {
  CPixelBuffer buffer(storage);
  if (CreatePixelBuffer(buffer, width, height, format).Failed()) return buffer;
  const PixelMap map(buffer);
  std::copy_n(reinterpret_cast<const uint8_t*>(channels.data()),
              std::min(buffer.PixelBytes(), channels.size() * sizeof(Channel)), buffer.data);
  return buffer;
}

template <typename Channel = uint8_t>
std::vector<Channel> ChannelsOf(const CPixelBuffer& buffer) {
  const PixelMap map(buffer);
  std::vector<Channel> channels;
  const size_t rowBytes = size_t(buffer.width) * size_t(buffer.bytesPerPixel);
  for (int32_t y = 0; y < buffer.height; ++y) {
    for (size_t i = 0; i < rowBytes / sizeof(Channel); ++i)
      channels.push_back(GetChannel<Channel>(buffer.Row(y), i));
  }
  return channels;
}

}  // namespace QV::Testing
