#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "libs/aacenc/analysis.h"
#include "libs/aacenc/quantiser.h"
#include "libs/aacenc/sonvex.h"
#include "libs/aacenc/stream_format.h"

namespace Sonvex {

// How many bits the frames of a stream may take, and up to which frequency they carry sound.
struct FrameRate {
  int average, maximum;
  int room;  // above the average for a single frame
  bool constantSize;
  int reservoir;  // what a frame may borrow from the others when their size varies
  int bandwidth;  // in Hz

  explicit FrameRate(const MusicEncoreConfig& config);
};

// Why an operation failed: null when it didn't, empty when there is nothing to say.
using Failure = const char*;

// Encodes one stream.
class Encoder {
 public:
  // Fills the outputs of the configuration when it succeeds.
  static Failure Open(MusicEncoreConfig& config, std::unique_ptr<Encoder>& encoder);

  Failure EncodeFrame(MusicEncoreFrame& frame);

 private:
  struct Channel {
    // The frame before last, the last and the current one. The first two are coded.
    std::array<int16_t, 3 * FRAME_LINES> samples{};
    AnalysisModel::History history;
    ChannelStream stream;
  };

  Encoder(const MusicEncoreConfig& config, int rateIndex);

  bool IsLowFrequency(size_t channel) const { return config.lfe != 0 && channel + 1 == channels.size(); }
  void TakeSamples(const int16_t* interleaved);
  int GetBudget(size_t channel, int usedBits) const;
  bool CodeChannel(size_t index, int budget);
  void WriteElements(BitWriter& writer) const;

  MusicEncoreConfig config;
  const int rateIndex;
  const FrameRate rate;
  const std::vector<Element> elements;
  std::vector<uint8_t> decoderConfig, header;

  const Mdct mdct;
  const AnalysisModel model;
  const Quantiser quantiser;
  std::vector<Channel> channels;
  // Bits that earlier frames left; negative when they took more than the average. Frames of constant size
  // leave none: what they don't need is filled.
  int reserve = 0;
};

}  // namespace Sonvex
