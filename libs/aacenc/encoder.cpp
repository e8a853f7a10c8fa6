/*
 * Turns interleaved samples into AAC frames, one per call. Open checks the configuration and
 * builds an encoder whose tables and headers then stay fixed. EncodeFrame takes in the samples,
 * gives each channel a budget, has it analysed, transformed and quantised, and writes the elements
 * once all channels are coded. Samples, thresholds and the bits saved or overdrawn carry over into
 * later frames, so the calls must follow the order of the stream.
 */
#include "libs/aacenc/encoder.h"

#include <algorithm>

namespace Sonvex {
namespace {

constexpr int MAX_CHANNELS = 6;
constexpr int MAX_CHANNEL_BITS = 6144;  // of one frame: more than that no decoder has to take
constexpr int SILENT_BITS = 118;        // enough for a silent channel
constexpr int CONSTANT_SIZE_FLAG = 0x10;
constexpr int ADIF = 0, ADTS = 1;  // header types
constexpr int END_BITS = 3;
constexpr int SSR_PROFILE = 2;

// The low-frequency channel's share of the bits.
constexpr double LOW_SHARE = 0.14;
constexpr int LEAST_LOW_BITS = 200;
constexpr int LOW_LINES = 13;
constexpr int LOW_MASKED_BANDS = 4;

int Share(int bits, double part) {
  return static_cast<int>(RoundQ28(int64_t{bits} * ToQ28(part)));
}

// Low rates at 44100 Hz carry less than the full spectrum, in 1024ths of it.
int GetBandwidthFactor(const MusicEncoreConfig& config) {
  // The rate is that of one channel: 32 kbit/s gives 8 * 395 / 40 + 325 = 404, which FrameRate
  // turns into 22050 * 404 / 1024 = 8699 Hz.
  const int kilobits = config.bitRatePerChannel / 1000;
  if (config.sampleRate != 44100 || kilobits < 8 || kilobits > 95) return 1024;
  if (kilobits < 24) return (kilobits - 8) * 61 / 16 + 254;
  if (kilobits < 64) return (kilobits - 24) * 395 / 40 + 325;
  return (kilobits - 64) * 304 / 32 + 720;
}

}  // namespace

FrameRate::FrameRate(const MusicEncoreConfig& config) {
  constexpr double RESERVOIR_SHARES[] = {0.135, 0.168, 0.168, 0.1};  // by profile
  const float bits = static_cast<float>(config.channels) * static_cast<float>(config.bitRatePerChannel) *
                         1024 / static_cast<float>(config.sampleRate) +
                     0.5f;
  // Bits for all channels together, rounded: two channels of 64000 bit/s at 44100 Hz get 2972.
  // With profile 1 the reservoir is then 499.
  average = static_cast<int>(std::min<float>(bits, config.channels * MAX_CHANNEL_BITS));
  maximum = average + 1000;
  // Usually 1000, but less as the average nears what the channels may take at most, and 0 when it
  // gets there.
  room = std::min(maximum, config.channels * MAX_CHANNEL_BITS) - average;
  constantSize = (config.toolFlags & CONSTANT_SIZE_FLAG) != 0;
  reservoir = static_cast<int>(average * RESERVOIR_SHARES[config.profile]);
  bandwidth = config.sampleRate / 2 * GetBandwidthFactor(config) / 1024;
}

Failure Encoder::Open(MusicEncoreConfig& config, std::unique_ptr<Encoder>& encoder) {
  if (config.profile < 0 || config.profile > 3 || config.profile == SSR_PROFILE) return "Profile setup error";
  if (config.channels < 1 || config.channels > MAX_CHANNELS) return "";
  // Stream headers have 23 bits for the rate.
  if (config.bitRatePerChannel < 1 || config.bitRatePerChannel >= (1 << 23) / config.channels) return "";
  const auto known = std::ranges::find(SAMPLE_RATES, config.sampleRate, &SampleRate::hertz);
  if (known == std::end(SAMPLE_RATES)) return "GetMaxPredSfb: unsupported sampling rate";
  // The checks above must come first: the constructor uses the profile as an index and divides by
  // the sampling rate.
  std::unique_ptr<Encoder> opened(new Encoder(config, static_cast<int>(known - std::begin(SAMPLE_RATES))));
  if (config.headerType == ADIF && opened->elements.empty()) return "";
  // The caller's copy now points to the decoder configuration and header inside the encoder, and
  // these pointers hold only as long as it lives. After a failure the caller's configuration is
  // unchanged.
  config = opened->config;
  encoder = std::move(opened);
  return nullptr;
}

Encoder::Encoder(const MusicEncoreConfig& wanted, int rateIndex)
    : config(wanted),
      rateIndex(rateIndex),
      rate(wanted),
      elements(ArrangeChannels(wanted.channels, wanted.lfe != 0)),
      model(SAMPLE_RATES[rateIndex], rate.bandwidth),
      channels(wanted.channels) {
  for (Channel& channel : channels) channel.stream.bands = SAMPLE_RATES[rateIndex].bands;
  config.samplesPerFrame = FRAME_LINES;
  // EncodeFrame takes this as the size of the output buffer, so the caller must provide that many
  // bytes.
  config.maxFrameBytes = rate.maximum / 8 + 20;
  decoderConfig = MakeDecoderConfig(config, rateIndex);
  if (config.headerType == ADIF) header = MakeAdifHeader(config, rateIndex, elements);
  if (config.headerType == ADTS) {
    header.resize(ADTS_HEADER_BYTES);
    BitWriter writer(header);
    // A header for a frame without content; EncodeFrame writes one with the real length for each
    // frame.
    WriteAdtsHeader(writer, config, rateIndex, ADTS_HEADER_BYTES);
  }
  // The pointers are taken after both vectors have their final size, as resizing could move the
  // data.
  config.decoderConfig = decoderConfig.data();
  config.decoderConfigBytes = static_cast<int32_t>(decoderConfig.size());
  config.header = header.data();
  config.headerBytes = static_cast<int32_t>(header.size());
  config.opened = 1;
}

void Encoder::TakeSamples(const int16_t* interleaved) {
  for (size_t i = 0; i < channels.size(); ++i) {
    auto& samples = channels[i].samples;
    // The newest frame waits in the last third until the next call. A frame is therefore coded in
    // the two calls after its own, and two more calls are needed to bring out the end of a stream.
    std::copy(samples.begin() + FRAME_LINES, samples.end(), samples.begin());
    for (int j = 0; j < FRAME_LINES; ++j) samples[WINDOW_SAMPLES + j] = interleaved[j * channels.size() + i];
  }
}

int Encoder::GetBudget(size_t channel, int usedBits) const {
  const int available = rate.average - usedBits;
  int spare = rate.reservoir;
  if (rate.constantSize) {
    spare = Share((rate.maximum - usedBits) / 8 * 8 - rate.average - END_BITS, 0.2);
  } else if (config.lfe == 0) {
    spare = Share(spare, 0.9);
  }
  // A debt may cost a frame its sound, but not the bits that silence takes.
  const int least = std::min(spare, config.channels * SILENT_BITS - available);
  // With an average of 2972 bits, two channels, no header and a reservoir of 499, spare is 449 and
  // each channel gets 1486 + 224 = 1710 bits. A reserve of -300 leaves 149 to spare and 1560 bits
  // each.
  spare = std::clamp(spare + reserve, least, rate.room);
  if (config.lfe == 0) return available / config.channels + spare / config.channels;

  const int others = config.channels - 1;
  const int low = std::max(LEAST_LOW_BITS, Share(available, LOW_SHARE) / others);
  if (IsLowFrequency(channel)) return low + Share(spare, LOW_SHARE) / others;
  // The low-frequency channel's part is taken off first, so that all budgets together come to the
  // available bits and the spare ones, but for rounding.
  return (available - low) / others + Share(spare, 1 - LOW_SHARE / others) / others;
}

bool Encoder::CodeChannel(size_t index, int budget) {
  Channel& channel = channels[index];
  const auto bands = channel.stream.bands;
  const std::span coded = std::span(channel.samples).first<WINDOW_SAMPLES>();
  std::array<int64_t, CODED_BANDS> ratios, energies;
  model.AnalyseChannel(coded, channel.history, ratios);

  std::array<int32_t, FRAME_LINES> lines;
  mdct.Run(coded, lines);
  // The 1 makes up for rounding down: 8699 Hz at 44100 Hz gives 403 + 1 lines. At full bandwidth
  // it is one too many, hence the minimum below.
  const int bandwidthLines = rate.bandwidth * FRAME_LINES / (config.sampleRate / 2) + 1;
  int end = std::min(FRAME_LINES, bandwidthLines);
  if (IsLowFrequency(index)) {
    end = LOW_LINES;
    // This ratio accepts more noise than the bands have energy, so the quantiser has no reason to
    // amplify them.
    std::fill_n(ratios.begin(), LOW_MASKED_BANDS, MASKED_RATIO);
  }
  std::fill(lines.begin() + end, lines.end(), 0);
  for (int band = 0; band < CODED_BANDS; ++band) {
    // Lines lose 8 bits before squaring, which puts the energies in the same unit as the
    // quantiser's noise, shifted down by 16 after squaring.
    energies[band] = 0;
    for (int i = bands[band]; i < bands[band + 1]; ++i)
      energies[band] += int64_t{lines[i] >> 8} * (lines[i] >> 8);
  }
  return quantiser.QuantiseAndCode(lines, energies, ratios, budget, channel.stream);
}

void Encoder::WriteElements(BitWriter& writer) const {
  for (const Element& element : elements) {
    writer.PutBits(static_cast<int>(element.type), 3);
    writer.PutBits(element.tag, 4);
    if (element.type == ElementType::ChannelPair) writer.PutBits(0, 1);  // no common window
    WriteChannelStream(writer, channels[element.firstChannel].stream);
    if (element.type == ElementType::ChannelPair) {
      WriteChannelStream(writer, channels[element.firstChannel + 1].stream);
    }
  }
}

Failure Encoder::EncodeFrame(MusicEncoreFrame& frame) {
  if (elements.empty()) return "";
  TakeSamples(frame.samples);
  const int headerBits = config.headerType == ADTS ? 8 * ADTS_HEADER_BYTES : 0;
  for (size_t i = 0; i < channels.size(); ++i) {
    if (!CodeChannel(i, GetBudget(i, headerBits))) return "Quatization coding Error !!";
  }

  const std::span output(frame.output, config.maxFrameBytes);
  BitWriter writer(output);
  // Holds the place of the header, whose frame length is known only at the end.
  for (int i = 0; i < headerBits; i += 8) writer.PutBits(0, 8);
  WriteElements(writer);
  const int left = rate.average - writer.Position() - END_BITS;
  // Counted before the fill, which would otherwise look like bits in use. With a room of 1000 and
  // a reserve of 900, a frame that leaves 300 bits adds only 100.
  reserve += std::min(left, rate.constantSize ? 0 : rate.room - reserve);
  if (rate.constantSize) WriteFill(writer, std::max(0, left) + 6);
  writer.PutBits(static_cast<int>(ElementType::End), END_BITS);
  writer.ByteAlign();
  // One check at the end is enough, since the writer stores nothing past the buffer and goes on
  // counting. By now the samples, thresholds and reserve have already moved on.
  if (writer.Overflowed()) return "Target buffer size is not enough !!";

  frame.outputBytes = writer.Position() / 8;
  if (config.headerType == ADTS) {
    // A second writer starts again at the first byte. It clears each byte as it enters it, so the
    // zeros give way and the content behind the header stays.
    BitWriter headerWriter(output);
    WriteAdtsHeader(headerWriter, config, rateIndex, frame.outputBytes);
  }
  return nullptr;
}

}  // namespace Sonvex
