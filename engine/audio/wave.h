#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/audio/wave_format.h"
#include "engine/core/buffer.h"
#include "libs/blockstore/stored_block.h"

namespace QV {

// Watches a wave being read, written or converted.
class CWaveProgress {
 public:
  virtual void SetValue(float percent) = 0;
  virtual bool IsCancelled() { return false; }  // asked while reading

 protected:
  ~CWaveProgress() = default;
};

enum class EWaveStorage : uint32_t { Heap, Block };

enum class EWaveRead : int32_t { Failed, Ok, NotPcm, BadRate, TooManyBits, NotConverted };

// PCM sound in memory, which is read from and written to WAVE files, and converted to another rate, width or
// number of channels. A preset is one bit that stands for a common format: see SetPreset.
class CQVWave {
 public:
  // The first two channels of a frame, on the scale of 16 bits; a mono frame has its sample twice.
  struct Sample {
    int16_t First = 0;
    int16_t Second = 0;
    friend bool operator==(Sample, Sample) = default;
  };

  explicit CQVWave(EWaveStorage storage = EWaveStorage::Heap) : storage(storage) {}

  const std::u16string& GetFileName() const { return fileName; }

  const std::optional<WaveFormat>& GetWaveFormat() const { return format; }
  void SetWaveFormat(const WaveFormat& newFormat) { format = newFormat; }
  void SetSampleRate(uint32_t rate);
  bool SetPreset(uint32_t flag);

  // Allocating, which gives zeros, and freeing leave the length as it is. What it claims beyond the allocated
  // bytes is never touched.
  bool AllocateSamples(uint32_t bytes);
  void FreeSamples();
  void SetDataLength(uint32_t bytes) { length = bytes; }
  uint32_t GetDataLength() const { return length; }
  uint32_t GetFrameCount() const;
  void ResetWave();

  // Samples that lie in a block are lent to one caller at a time: null until they are given back.
  std::byte* GetSampleBuffer();
  void ReleaseSampleBuffer(const std::byte* address);

  Sample GetSample(uint32_t frame) const;
  bool SetSample(uint32_t frame, Sample sample);

  // In place of the samples and the format. Answers how many frames there were to copy.
  uint32_t CopyFrameRange(const CQVWave& source, uint32_t first, uint32_t count);
  bool CopyAllFrames(const CQVWave& source);

  // Null without samples, and for formats other than plain PCM.
  std::unique_ptr<CQVWave> ConvertFormat(const WaveFormat& target, CWaveProgress* progress = nullptr) const;
  std::unique_ptr<CQVWave> ConvertToPreset(uint32_t flag, CWaveProgress* progress = nullptr) const;

  // An empty path stands for the last one; a preset other than 0 converts. Files of 8000 to 48000 Hz are
  // read.
  EWaveRead ReadWaveFile(std::u16string_view path, uint32_t preset = 0, CWaveProgress* progress = nullptr);
  bool WriteWaveFile(std::u16string_view path, uint32_t preset = 0, CWaveProgress* progress = nullptr);

 private:
  std::span<const std::byte> Allocated() const;
  std::byte* Data() { return block.Empty() ? heap.data() : block.Bytes().data(); }
  std::span<const std::byte> WholeFrames() const;
  bool Create(const WaveFormat& newFormat, uint64_t frames);
  EWaveRead ReadFrames(std::span<const std::byte> data, CWaveProgress* progress);

  EWaveStorage storage;
  std::u16string fileName;
  std::optional<WaveFormat> format;
  uint32_t length = 0;
  CBuffer<std::byte> heap;  // the samples are in one of these two
  StoredBlock block;
  bool lent = false;
};

}  // namespace QV
