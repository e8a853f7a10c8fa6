#include "engine/audio/wave_file.h"

#include <algorithm>
#include <array>

#include "base/byte_source.h"

namespace QV {
namespace {

using FourCC = std::array<char, 4>;
constexpr FourCC RIFF{'R', 'I', 'F', 'F'}, WAVE{'W', 'A', 'V', 'E'};
constexpr FourCC FORMAT_CHUNK{'f', 'm', 't', ' '}, DATA_CHUNK{'d', 'a', 't', 'a'};

struct ChunkHeader {
  FourCC name;
  uint32_t size;
};

// Programs that write to a pipe can't go back to fill in the size, and put about the largest there is.
constexpr uint32_t OPEN_ENDED_SIZE = 0x7FFF0000;

// Samples of more than 16 bits or two channels mostly come under this tag, with the true one further on.
constexpr uint16_t WAVE_FORMAT_EXTENSIBLE = 0xFFFE;
constexpr size_t SUBFORMAT_OFFSET = 24;

WaveFormat ReadFormatChunk(std::span<const std::byte> chunk) {
  auto format = ValueAt<WaveFormat>(chunk, 0);
  const bool extensible = format.FormatTag == WAVE_FORMAT_EXTENSIBLE;
  if (extensible && ValueAt<uint32_t>(chunk, SUBFORMAT_OFFSET) == WAVE_FORMAT_PCM)
    format.FormatTag = WAVE_FORMAT_PCM;
  return format;
}

}  // namespace

std::optional<WaveChunks> FindWaveChunks(std::span<const std::byte> file) {
  if (ValueAt<FourCC>(file, 0) != RIFF || ValueAt<FourCC>(file, 8) != WAVE) return {};
  std::optional<std::span<const std::byte>> format, data;
  for (size_t place = 12; place + sizeof(ChunkHeader) <= file.size() && !(format && data);) {
    const auto [name, size] = ValueAt<ChunkHeader>(file, place);
    const auto rest = file.subspan(place + sizeof(ChunkHeader));
    if (size > rest.size()) {
      if (name == DATA_CHUNK && size >= OPEN_ENDED_SIZE) data = rest;
      break;
    }
    if (name == FORMAT_CHUNK && !format) format = rest.first(size);
    if (name == DATA_CHUNK && !data) data = rest.first(size);
    place += sizeof(ChunkHeader) + size + size % 2;
  }
  if (!format) return {};
  return WaveChunks{ReadFormatChunk(*format), format->size(), data};
}

bool WriteWaveChunks(File file, const WaveFormat& format, std::span<const std::byte> samples,
                     const std::function<void(size_t)>& written) {
  constexpr size_t PIECE_SIZE = 1 << 16;
  struct {
    ChunkHeader riff{RIFF, 0};
    FourCC form = WAVE;
    ChunkHeader formatChunk{FORMAT_CHUNK, sizeof(WaveFormat)};
    WaveFormat format;
    ChunkHeader dataChunk{DATA_CHUNK, 0};
  } start;
  const size_t padding = samples.size() % 2;
  const size_t riffSize = sizeof start - sizeof start.riff + samples.size() + padding;
  start.riff.size = static_cast<uint32_t>(riffSize);
  start.format = format;
  start.dataChunk.size = static_cast<uint32_t>(samples.size());
  if (!file || riffSize > UINT32_MAX || !file.Write(&start, sizeof start)) return false;
  for (size_t done = 0; done < samples.size();) {
    const size_t piece = std::min(PIECE_SIZE, samples.size() - done);
    if (!file.Write(&samples[done], piece)) return false;
    done += piece;
    if (written) written(done);
  }
  return file.Write("", padding) && file.Close();
}

}  // namespace QV
