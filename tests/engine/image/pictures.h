#pragma once

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <fstream>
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

// For a test in a process of its own: too little memory for the image library.
inline void LimitMemory() {
  rlim_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  const rlimit limit{pages * getpagesize() + (6 << 20), RLIM_INFINITY};
  if (setrlimit(RLIMIT_AS, &limit) != 0) abort();
}

// The same before the library starts: what it may have in memory, as a mapping and on the disk.
inline void LimitImageLibrary(const char* bytes) {
  for (const char* name : {"MAGICK_MEMORY_LIMIT", "MAGICK_MAP_LIMIT", "MAGICK_DISK_LIMIT"})
    setenv(name, bytes, 1);
}

}  // namespace QV::Testing
