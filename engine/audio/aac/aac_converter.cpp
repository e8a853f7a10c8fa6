/*
 * Converts between WAVE or raw sample files and AAC files, holding the whole input in memory.
 * Encoding takes two calls: OpenSource reads the samples, then Open encodes and writes them.
 * Decoding opens both files in Open and does the work in Run. AacConverter drives the two and
 * keeps one message for both.
 */
#include "engine/audio/aac/aac_converter.h"

#include <utility>

#include "base/files.h"
#include "base/text.h"
#include "engine/audio/wave_file.h"

namespace QV {
namespace {

bool Refuse(std::string& message, std::string text) {
  message = std::move(text);
  return false;
}

// Leaves of a WAVE file its samples.
bool UnwrapWave(std::vector<std::byte>& file, WaveFormat& format) {
  const std::optional<WaveChunks> chunks = FindWaveChunks(file);
  if (!chunks || chunks->formatSize < sizeof(WaveFormat) || !chunks->data) return false;
  format = chunks->format;
  // The samples move to the front, then what follows them is cut off. With 1000 bytes of samples
  // at offset 44 of a file of 1060, 1016 bytes remain and then 1000. The span's pointer is used
  // before the erasure; afterwards only its size is.
  file.erase(file.begin(), file.begin() + (chunks->data->data() - file.data()));
  file.resize(chunks->data->size());
  return true;
}

}  // namespace

bool CAacEncoder::OpenSource(EAacSource kind, std::u16string_view path, WaveFormat& format,
                             std::string& message) {
  // Any earlier source goes first, so after a failure there is none.
  Close();
  std::vector<std::byte> bytes;
  const bool isWave = kind == EAacSource::WaveFile;
  if (ReadWholeFile(path, bytes).Failed() || (isWave && !UnwrapWave(bytes, format)))
    return Refuse(message, isWave ? "Failed to open .wav file" : "Failed to open .pcm file");
  source = Source{format, std::move(bytes)};
  return true;
}

bool CAacEncoder::Open(std::u16string_view target, const AacSettings& settings, std::string& message) {
  if (!source) return Refuse(message, "no source file");
  if (target.empty()) return Refuse(message, "no target file");
  std::vector<std::byte> stream;
  // A failure here or in writing keeps the source, so the caller can try again with other settings
  // or another target.
  if (EncodeAac(source->format, source->samples, settings, stream, &message).Failed()) return false;
  if (WriteWholeFile(target, stream).Failed()) return Refuse(message, "failed to open target file");
  Close();
  return true;
}

bool CAacDecoder::Open(std::u16string_view source, std::u16string_view target, std::string& message) {
  Close();
  if (source.empty()) return Refuse(message, "no source file");
  if (target.empty()) return Refuse(message, "no target file");
  if (ReadWholeFile(source, stream).Failed()) return Refuse(message, "Failed to open .aac file");
  targetPath = target;
  targetFile = File::OpenForWriting(NativePath(target));
  return targetFile || Refuse(message, "Failed to open " + WideToNarrowString(target) + " file");
}

bool CAacDecoder::Run(std::string& message) {
  // Both members are emptied up front, whatever the outcome: a second Run without Open is refused
  // for lack of input.
  const std::vector<std::byte> input = std::exchange(stream, {});
  File output = std::move(targetFile);
  if (input.empty()) return Refuse(message, "Failed to read AAC data");
  WaveFormat format;
  CBuffer<std::byte> samples;
  if (DecodeAac(input, format, samples, nullptr, &message).Failed()) return false;
  return WriteWaveChunks(std::move(output), format, samples) ||
         Refuse(message, "Failed to write " + WideToNarrowString(targetPath) + " file");
}

void CAacDecoder::Close() {
  *this = {};
}

bool AacConverter::SetEncodeSource(std::u16string_view path) {
  return encoder.OpenSource(EAacSource::WaveFile, path, format, message);
}

bool AacConverter::EncodeFile(std::u16string_view target, int32_t bitRate) {
  return encoder.Open(target, {.BitRate = bitRate}, message);
}

bool AacConverter::SetDecodeSource(std::u16string_view path) {
  // Only remembers the path; a file that can't be read shows up in DecodeFile.
  decodeSource = path;
  return true;
}

bool AacConverter::DecodeFile(std::u16string_view target) {
  return decoder.Open(decodeSource, target, message) && decoder.Run(message);
}

}  // namespace QV
