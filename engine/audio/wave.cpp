#include "engine/audio/wave.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "base/files.h"
#include "engine/audio/wave_file.h"

namespace QV {
namespace {

constexpr WaveFormat Mono(uint32_t rate, uint16_t bits) {
  return WaveFormat::Pcm(rate, bits, 1);
}

// For each pair of bits of a preset, from the lowest: the first is this format, the second its stereo form.
constexpr WaveFormat PRESETS[16] = {Mono(11025, 8), Mono(11025, 16), Mono(22050, 8), Mono(22050, 16),
                                    Mono(44100, 8), Mono(44100, 16), Mono(48000, 8), Mono(48000, 16),
                                    Mono(96000, 8), Mono(96000, 16), Mono(8000, 16), Mono(16000, 16),
                                    Mono(32000, 8), Mono(32000, 16), Mono(8000, 8),  Mono(16000, 8)};

constexpr uint32_t LOWEST_FILE_RATE = 8000, HIGHEST_FILE_RATE = 48000;
constexpr uint32_t PIECE = 8192;  // bytes read, or frames made, between two reports

void Report(CWaveProgress* progress, double percent) {
  if (progress) progress->SetValue(static_cast<float>(percent));
}

// Behind the end the last frame stands.
CQVWave::Sample GetHeldSample(const CQVWave& wave, uint64_t frame) {
  return wave.GetSample(static_cast<uint32_t>(std::min<uint64_t>(frame, wave.GetFrameCount() - 1)));
}

CQVWave::Sample Average(const CQVWave& wave, std::initializer_list<uint64_t> frames) {
  int first = 0, second = 0;
  for (const uint64_t frame : frames) {
    const CQVWave::Sample sample = GetHeldSample(wave, frame);
    first += sample.First;
    second += sample.Second;
  }
  const auto count = static_cast<int>(frames.size());
  return {static_cast<int16_t>(first / count), static_cast<int16_t>(second / count)};
}

// Spreads the frames out by a power of two, then halves the gaps until there are none.
void Upsample(const CQVWave& source, CQVWave& target, CWaveProgress* progress) {
  const uint32_t frames = source.GetFrameCount();
  const uint32_t factor = target.GetFrameCount() / frames;
  const uint32_t last = (frames - 1) * factor;
  Report(progress, 10);
  for (uint32_t i = 0; i < frames; ++i) target.SetSample(i * factor, source.GetSample(i));
  for (uint32_t i = 1; i < factor; ++i) target.SetSample(last + i, source.GetSample(frames - 1));
  for (uint32_t step = factor; step > 1; step /= 2) {
    Report(progress, std::min(step * 40.0 / frames + 10, 50.0));
    for (uint32_t i = 0; i < last; i += step) target.SetSample(i + step / 2, Average(target, {i, i + step}));
  }
}

void Decimate(const CQVWave& source, CQVWave& target, CWaveProgress* progress) {
  const uint64_t quartersPerSecond = uint64_t{4} * source.GetWaveFormat()->SamplesPerSec;
  const uint64_t rate = target.GetWaveFormat()->SamplesPerSec;
  const uint64_t frames = target.GetFrameCount();
  for (uint64_t start = 0; start < frames; start += PIECE) {
    const uint64_t count = std::min<uint64_t>(PIECE, frames - start);
    for (uint64_t i = 0; i < count; ++i) {
      const uint64_t quarter = quartersPerSecond * i / rate + quartersPerSecond * start / rate;
      target.SetSample(
          static_cast<uint32_t>(start + i),
          Average(source, {quarter / 4, (quarter + 1) / 4, (quarter + 2) / 4, (quarter + 3) / 4}));
    }
    Report(progress, 50 + 50.0 * static_cast<double>(start + count) / static_cast<double>(frames));
  }
}

EWaveRead CheckFileFormat(const WaveFormat& format) {
  if (format.FormatTag != WAVE_FORMAT_PCM) return EWaveRead::NotPcm;
  if (format.SamplesPerSec < LOWEST_FILE_RATE || format.SamplesPerSec > HIGHEST_FILE_RATE)
    return EWaveRead::BadRate;
  return format.BitsPerSample > 32 ? EWaveRead::TooManyBits : EWaveRead::Ok;
}

}  // namespace

void CQVWave::SetSampleRate(uint32_t rate) {
  if (!format) format = WaveFormat{.Channels = 1};
  format->SamplesPerSec = rate;
  format->AvgBytesPerSec = format->FrameSize() * rate;
}

bool CQVWave::SetPreset(uint32_t flag) {
  if (!format) format.emplace();
  if (!std::has_single_bit(flag)) return flag == 0;
  const int bit = std::countr_zero(flag);
  const WaveFormat& mono = PRESETS[bit / 2];
  format = WaveFormat::Pcm(mono.SamplesPerSec, mono.BitsPerSample, static_cast<uint16_t>(1 + bit % 2));
  return true;
}

bool CQVWave::AllocateSamples(uint32_t bytes) {
  FreeSamples();
  if (storage == EWaveStorage::Heap) return heap.Set(bytes).Ok();
  if (!block.Allocate(bytes)) return false;
  std::ranges::fill(block.Bytes(), std::byte{});
  return true;
}

void CQVWave::FreeSamples() {
  heap.Clear();
  block.Clear();
  lent = false;
}

void CQVWave::ResetWave() {
  FreeSamples();
  length = 0;
  fileName.clear();
}

bool CQVWave::Create(const WaveFormat& newFormat, uint64_t frames) {
  if (frames == 0 || frames > newFormat.CountFrames(UINT32_MAX)) return false;
  format = newFormat;
  length = static_cast<uint32_t>(frames * newFormat.FrameSize());
  return AllocateSamples(length);
}

std::span<const std::byte> CQVWave::Allocated() const {
  return block.Empty() ? std::span(heap.data(), heap.size()) : block.Bytes();
}

uint32_t CQVWave::GetFrameCount() const {
  return format ? static_cast<uint32_t>(format->CountFrames(std::min<size_t>(length, Allocated().size())))
                : 0;
}

std::span<const std::byte> CQVWave::WholeFrames() const {
  return Allocated().first(format ? GetFrameCount() * format->FrameSize() : 0);
}

std::byte* CQVWave::GetSampleBuffer() {
  return block.Handle() && std::exchange(lent, true) ? nullptr : Data();
}

void CQVWave::ReleaseSampleBuffer(const std::byte* address) {
  if (address == Data()) lent = false;
}

CQVWave::Sample CQVWave::GetSample(uint32_t frame) const {
  if (frame >= GetFrameCount() || format->BitsPerSample > 32) return {};
  const uint32_t size = format->SampleSize();
  const std::byte* first = &Allocated()[frame * format->FrameSize()];
  return {ReadSample(first, size), ReadSample(format->Channels == 1 ? first : first + size, size)};
}

bool CQVWave::SetSample(uint32_t frame, Sample sample) {
  if (frame >= GetFrameCount() || format->BitsPerSample > 32) return false;
  const uint32_t size = format->SampleSize();
  std::byte* first = Data() + frame * format->FrameSize();
  WriteSample(first, size, sample.First);
  if (format->Channels != 1) WriteSample(first + size, size, sample.Second);
  return true;
}

uint32_t CQVWave::CopyFrameRange(const CQVWave& source, uint32_t first, uint32_t count) {
  if (first >= source.GetFrameCount()) return 0;
  count = std::min(count, source.GetFrameCount() - first);
  CQVWave copy(storage);  // the source may be this wave
  if (!copy.Create(*source.format, count)) return 0;
  std::ranges::copy(source.Allocated().subspan(first * source.format->FrameSize(), copy.length), copy.Data());
  copy.fileName = std::move(fileName);
  *this = std::move(copy);
  return count;
}

bool CQVWave::CopyAllFrames(const CQVWave& source) {
  return CopyFrameRange(source, 0, UINT32_MAX) != 0;
}

std::unique_ptr<CQVWave> CQVWave::ConvertFormat(const WaveFormat& target, CWaveProgress* progress) const {
  const uint64_t frames = GetFrameCount();
  if (frames == 0 || !format->IsPlainPcm() || !target.IsPlainPcm()) return nullptr;
  const uint64_t rate = format->SamplesPerSec;
  const uint64_t factor = std::bit_ceil((target.SamplesPerSec + rate - 1) / rate);
  if (rate * factor * target.FrameSize() > UINT32_MAX) return nullptr;

  CQVWave spread(storage);
  spread.SetWaveFormat(target);
  spread.SetSampleRate(static_cast<uint32_t>(rate * factor));
  const bool same = spread.format == format;
  if (same) Report(progress, 20);
  else if (spread.Create(*spread.format, frames * factor)) Upsample(*this, spread, progress);
  else return nullptr;
  Report(progress, 50);

  // To the nearest byte, then up to a whole frame. A file's own figure for its bytes a second isn't trusted.
  const uint64_t bytes = (uint64_t{target.SamplesPerSec} * target.FrameSize() * frames + rate / 2) / rate;
  auto result = std::make_unique<CQVWave>(storage);
  if (!result->Create(target, target.CountFrames(bytes + target.FrameSize() - 1))) return nullptr;
  Decimate(same ? *this : spread, *result, progress);
  Report(progress, 100);
  return result;
}

std::unique_ptr<CQVWave> CQVWave::ConvertToPreset(uint32_t flag, CWaveProgress* progress) const {
  CQVWave preset;
  return preset.SetPreset(flag) ? ConvertFormat(*preset.format, progress) : nullptr;
}

EWaveRead CQVWave::ReadFrames(std::span<const std::byte> data, CWaveProgress* progress) {
  if (!Create(*format, format->CountFrames(data.size()))) return EWaveRead::NotConverted;
  for (uint32_t done = 0; done < length;) {
    const uint32_t piece = std::min(PIECE, length - done);
    std::copy_n(&data[done], piece, Data() + done);
    done += piece;
    Report(progress, 100.0 * done / length);
    if (progress && progress->IsCancelled()) return EWaveRead::Failed;
  }
  return EWaveRead::Ok;
}

EWaveRead CQVWave::ReadWaveFile(std::u16string_view path, uint32_t preset, CWaveProgress* progress) {
  std::u16string name(path.empty() ? fileName : path);
  std::vector<std::byte> file;
  if (ReadWholeFile(name, file).Failed()) return EWaveRead::Failed;
  const std::optional<WaveChunks> chunks = FindWaveChunks(file);
  if (!chunks) return EWaveRead::Failed;
  if (const EWaveRead result = CheckFileFormat(chunks->format); result != EWaveRead::Ok) return result;
  if (!chunks->data || chunks->data->empty()) return EWaveRead::Failed;

  auto wave = std::make_unique<CQVWave>(storage);
  wave->SetWaveFormat(chunks->format);
  if (const EWaveRead result = wave->ReadFrames(*chunks->data, progress); result != EWaveRead::Ok) {
    ResetWave();
    return result;
  }
  if (preset) wave = wave->ConvertToPreset(preset, progress);
  if (!wave) return EWaveRead::NotConverted;
  *this = std::move(*wave);
  fileName = std::move(name);
  return EWaveRead::Ok;
}

bool CQVWave::WriteWaveFile(std::u16string_view path, uint32_t preset, CWaveProgress* progress) {
  const std::unique_ptr<CQVWave> converted = preset ? ConvertToPreset(preset, progress) : nullptr;
  const CQVWave* source = preset ? converted.get() : this;
  if (!source || source->GetFrameCount() == 0) return false;
  if (!path.empty()) fileName = path;
  const std::span<const std::byte> samples = source->WholeFrames();
  return WriteWaveChunks(
      File::OpenForWriting(NativePath(fileName)), *source->format, samples, [&](size_t done) {
        Report(progress, 100.0 * static_cast<double>(done) / static_cast<double>(samples.size()));
      });
}

}  // namespace QV
