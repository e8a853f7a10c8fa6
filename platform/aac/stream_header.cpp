#include "platform/aac/stream_header.h"

namespace QV {
namespace {

constexpr int32_t SAMPLE_RATES[16] = {96000, 88200, 64000, 48000, 44100, 32000, 24000,
                                      22050, 16000, 12000, 11025, 8000,  7350};
constexpr int32_t ADTS_CHANNELS[8] = {0, 1, 2, 3, 4, 5, 6, 8};
constexpr size_t ADTS_HEADER_SIZE = 7;
constexpr uint32_t ADIF_IDENTIFIER = 0x41444946;

// Reads zeros behind the end.
struct BitReader {
  std::span<const std::byte> bytes;
  size_t position = 0;

  uint32_t Get(int bits) {
    uint32_t value = 0;
    for (; bits > 0; --bits, ++position) {
      const std::byte byte = position / 8 < bytes.size() ? bytes[position / 8] : std::byte{};
      value = value << 1 | (std::to_integer<uint32_t>(byte) >> (7 - position % 8) & 1);
    }
    return value;
  }
  void Skip(size_t bits) { position += bits; }
  void Align() { position = (position + 7) / 8 * 8; }
};

// A program_config_element.
AacStreamHeader ReadProgram(BitReader& bits) {
  BitReader start = bits;
  bits.Skip(4);  // its tag
  const uint32_t objectType = bits.Get(2) + 1;
  const uint32_t rateIndex = bits.Get(4);
  uint32_t elements = 0;
  for (int place = 0; place < 3; ++place) elements += bits.Get(4);  // front, side, back
  const uint32_t lowFrequency = bits.Get(2);
  const uint32_t associated = bits.Get(3);
  const uint32_t couplings = bits.Get(4);
  for (const size_t mixdownBits : {4, 4, 3}) bits.Skip(bits.Get(1) ? mixdownBits : 0);
  uint32_t channels = lowFrequency;
  for (; elements > 0; --elements) channels += bits.Get(5) >> 4 ? 2 : 1;
  bits.Skip(4 * lowFrequency + 4 * associated + 5 * couplings);

  // Channel configuration 0 says that the program follows. It ends on a byte, with an empty comment. The
  // zeros go on, since libavcodec wants four bits more for each coupling than it reads.
  std::vector<uint8_t> config{static_cast<uint8_t>(objectType << 3 | rateIndex >> 1),
                              static_cast<uint8_t>(rateIndex << 7)};
  while (start.position < bits.position) config.push_back(static_cast<uint8_t>(start.Get(8)));
  config.resize(config.size() + 8);

  bits.Align();
  bits.Skip(8 * size_t{bits.Get(8)});  // the comment
  return {SAMPLE_RATES[rateIndex], static_cast<int32_t>(channels), 0, std::move(config)};
}

// Of several programs the first is decoded.
std::optional<AacStreamHeader> ReadAdifHeader(std::span<const std::byte> stream) {
  BitReader bits{stream};
  if (bits.Get(32) != ADIF_IDENTIFIER) return {};
  if (bits.Get(1)) bits.Skip(72);  // copyright
  bits.Skip(2);                    // original, home
  const bool constantRate = bits.Get(1) == 0;
  bits.Skip(23);  // bit rate
  std::optional<AacStreamHeader> header;
  for (uint32_t programs = bits.Get(4) + 1; programs > 0; --programs) {
    if (constantRate) bits.Skip(20);  // buffer fullness
    AacStreamHeader program = ReadProgram(bits);
    if (!header) header = std::move(program);
  }
  header->size = bits.position / 8;
  if (header->size > stream.size() || header->channels == 0) return {};
  return header;
}

AacStreamHeader ReadAdtsHeader(std::span<const std::byte> stream) {
  return {SAMPLE_RATES[BitReader{stream, 18}.Get(4)], ADTS_CHANNELS[BitReader{stream, 23}.Get(3)], 0, {}};
}

}  // namespace

std::optional<AacStreamHeader> ReadAacStreamHeader(std::span<const std::byte> stream) {
  const auto header = GetAdtsFrameSize(stream) ? ReadAdtsHeader(stream) : ReadAdifHeader(stream);
  return header && header->sampleRate != 0 ? header : std::nullopt;
}

std::optional<size_t> GetAdtsFrameSize(std::span<const std::byte> frame) {
  if (frame.size() < ADTS_HEADER_SIZE || BitReader{frame}.Get(12) != 0xFFF) return {};
  if (BitReader{frame, 13}.Get(2) != 0) return {};  // other MPEG sound begins alike, but names a layer
  const size_t size = BitReader{frame, 30}.Get(13);
  if (size < ADTS_HEADER_SIZE) return {};
  return size;
}

}  // namespace QV
