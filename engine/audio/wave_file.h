#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <span>

#include "engine/audio/wave_format.h"
#include "platform/file.h"

namespace QV {

// The two chunks of a RIFF WAVE file that make its sound.
struct WaveChunks {
  WaveFormat format;  // zeros for what the chunk is too short for
  size_t formatSize = 0;
  std::optional<std::span<const std::byte>> data;  // in the file's bytes; none when missing or cut short
};

// Nothing when the bytes are no WAVE file or have no format.
std::optional<WaveChunks> FindWaveChunks(std::span<const std::byte> file);

// Writes a whole WAVE file and closes it; `written` is told how many bytes of the samples have gone.
bool WriteWaveChunks(File file, const WaveFormat& format, std::span<const std::byte> samples,
                     const std::function<void(size_t)>& written = {});

}  // namespace QV
