#pragma once

#include <cstdint>
#include <span>

namespace Sonvex {

// Writes numbers bit by bit, the most significant bit first. Past the end of the buffer it only counts on.
class BitWriter {
 public:
  explicit BitWriter(std::span<uint8_t> buffer) : buffer(buffer) {}

  int Position() const { return position; }
  bool Overflowed() const { return position > static_cast<int64_t>(buffer.size()) * 8; }

  // The low `count` bits of the value, up to 32.
  void PutBits(uint32_t value, int count) {
    while (count > 0) {
      const int room = 8 - position % 8;
      const int taken = count < room ? count : room;
      const uint32_t bits = value >> (count - taken) & ((1u << taken) - 1);
      const size_t index = position / 8;
      if (index < buffer.size()) {
        if (room == 8) buffer[index] = 0;
        buffer[index] |= static_cast<uint8_t>(bits << (room - taken));
      }
      position += taken;
      count -= taken;
    }
  }

  void ByteAlign() { PutBits(0, -position & 7); }

 private:
  std::span<uint8_t> buffer;
  int position = 0;
};

}  // namespace Sonvex
