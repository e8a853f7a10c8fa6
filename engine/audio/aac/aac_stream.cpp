/*
 * Encodes PCM samples into an AAC stream in memory and decodes such a stream back into 16-bit
 * samples. Both directions drive a codec through a single entry point that takes a command and a
 * record: open, then one call for each frame, then close. The encoder pads the end with silence to
 * flush what it holds back. The decoder can be given an allowance, which is charged for output and
 * time, and stops when that is used up.
 */
#include "engine/audio/aac/aac_stream.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <new>
#include <utility>

#include "libs/aacenc/sonvex.h"
#include "platform/aac/decoder.h"

namespace QV {
namespace {

// Sonvex answers two frames late. Its first answer isn't written, and the first frame that is decoded
// dropped.
constexpr size_t ENCODER_LAG = 2;

constexpr size_t MOST_SAMPLE_BYTES = INT32_MAX;  // that a content file can store

// An open encoder or decoder. Their entry points are alike.
template <auto Enter, int CLOSE>
struct Codec {
  void* handle = nullptr;
  char text[MUSIC_DECORE_MESSAGE_SIZE] = "";

  // Closes the codec on every way out, early returns and exceptions included.
  ~Codec() { Enter(&handle, CLOSE, nullptr, nullptr); }
  int Run(int command, void* record) { return Enter(&handle, command, record, text); }
};
using Encoder = Codec<ZEVirovUrodor, MUSIC_ENCORE_CLOSE>;
using Decoder = Codec<VARuzezOzidev, MUSIC_DECORE_CLOSE>;

Result Explain(Result failure, const char* text, std::string* message) {
  if (message) *message = text;
  return failure;
}

MusicEncoreConfig MakeEncoderConfig(const WaveFormat& format, const AacSettings& settings) {
  MusicEncoreConfig config{};
  config.sampleRate = static_cast<int32_t>(format.SamplesPerSec);
  config.channels = format.Channels;
  config.bitsPerSample = 8 * format.SampleSize();
  config.lfe = settings.Option;
  config.profile = settings.Profile;
  config.toolFlags = settings.Tools;
  // The settings give the bit rate of all channels together: 128000 for stereo becomes 64000 for
  // each.
  config.bitRatePerChannel = settings.BitRate / format.Channels;
  config.headerType = static_cast<int32_t>(settings.Header);
  config.adtsProtectionAbsent = settings.Header == EAacHeader::Adts;
  return config;
}

// Takes the next samples off the front; silence when they have run out.
void TakeSamples(std::span<const std::byte>& samples, uint32_t sampleSize, std::span<int16_t> frame) {
  // With 3000 bytes of 2-byte samples left and a frame of 2048 values, 1500 are read and 548 set
  // to zero. Once the span is used up, further calls give pure silence, which EncodeAac relies on
  // for its extra frames.
  const size_t count = std::min(frame.size(), samples.size() / sampleSize);
  for (size_t i = 0; i < count; ++i) frame[i] = ReadSample(&samples[i * sampleSize], sampleSize);
  std::ranges::fill(frame.subspan(count), 0);
  samples = samples.subspan(count * sampleSize);
}

void Append(std::vector<std::byte>& stream, const uint8_t* bytes, int32_t count) {
  const auto added = std::as_bytes(std::span(bytes, static_cast<size_t>(count)));
  stream.insert(stream.end(), added.begin(), added.end());
}

Result ToResult(int decoderResult) {
  // Indexed by the decoder's answer, so the order has to match its codes, and none above 3 may
  // come here.
  constexpr Result RESULTS[] = {QV_S_OK, QV_E_INVALIDARG, QV_E_NOTSUPPORTED, QV_E_OUTOFMEMORY};
  return RESULTS[decoderResult];
}

template <typename DecoderRecord>
WaveFormat GetDecodedFormat(const DecoderRecord& record) {
  return WaveFormat::Pcm(static_cast<uint32_t>(record.sampleRate), 16,
                         static_cast<uint16_t>(record.channels));
}

// What a frame costs depends on far more than its size, so the time is measured.
class DecodingMeter {
 public:
  explicit DecodingMeter(LoadAllowance* allowance) : allowance(allowance) {}

  // Without an allowance there is no limit.
  bool IsUsedUp() const { return allowance && allowance->Left() == 0; }
  void ChargeFrame(size_t bytes) {
    if (!allowance) return;
    // Counts the time since the previous charge, or since the meter was made, so the copying
    // between two frames is paid for as well.
    const Clock::time_point before = std::exchange(last, Clock::now());
    const auto time = static_cast<uint64_t>(std::chrono::nanoseconds(last - before).count());
    allowance->Charge(bytes + LoadAllowance::CostOfTime(time));
  }

 private:
  using Clock = std::chrono::steady_clock;

  LoadAllowance* allowance;
  Clock::time_point last = Clock::now();
};

// The sound ends before the first frame that is refused or has another format.
Result DecodeFrames(Decoder& decoder, std::span<const std::byte> frames, WaveFormat& format,
                    CBuffer<std::byte>& samples, DecodingMeter meter) {
  std::array<int16_t, MUSIC_DECORE_MAX_CHANNELS * MUSIC_DECORE_MAX_SAMPLES> decoded;
  size_t size = 0;
  bool first = true;
  while (!frames.empty()) {
    // Checked before each frame, so the frame that uses up the allowance is still finished.
    // DecodeAac then discards the samples.
    if (meter.IsUsedUp()) return QV_S_FALSE;
    MusicDecoreFrame frame{frames.data(), frames.size(), decoded.data()};
    const int result = decoder.Run(MUSIC_DECORE_DECODE, &frame);
    meter.ChargeFrame(frame.pcmBytes);
    // A damaged frame ends the sound but is no error: what came before it is kept.
    if (result == MUSIC_DECORE_FAILED) break;
    if (result != MUSIC_DECORE_OK) return ToResult(result);
    frames = frames.subspan(frame.consumedBytes);
    // Frames without output don't count as the first one; the exchange runs only when there are
    // samples, so it is the first real output that is dropped.
    if (frame.pcmBytes == 0 || std::exchange(first, false)) continue;

    if (size == 0) format = GetDecodedFormat(frame);
    if (format != GetDecodedFormat(frame)) break;
    const size_t end = size + frame.pcmBytes;
    // Compared before the buffer grows, so an oversized sound is refused without allocating for
    // it.
    if (end > MOST_SAMPLE_BYTES) return QV_E_OUTOFRANGE;
    // Grows by half more than is needed, so that long sounds aren't copied for every frame: an end
    // at 4096 makes room for 6144. The spare part is cut off at the end.
    if (end > samples.size() && !samples.Resize(end + end / 2)) return QV_E_OUTOFMEMORY;
    std::memcpy(&samples[size], decoded.data(), frame.pcmBytes);
    size = end;
  }
  return samples.Resize(size) ? QV_S_OK : QV_E_OUTOFMEMORY;
}

}  // namespace

Result EncodeAac(const WaveFormat& format, std::span<const std::byte> samples, const AacSettings& settings,
                 std::vector<std::byte>& stream, std::string* message) try {
  constexpr const char* REFUSED = "failed to initialize AAC encoder";
  if (!format.IsPlainPcm() || format.BlockAlign != format.FrameSize())
    return Explain(QV_E_FAIL, REFUSED, message);
  MusicEncoreConfig config = MakeEncoderConfig(format, settings);
  Encoder encoder;
  // Opening also fills in the configuration: header, frame length and largest output size are read
  // from it below.
  if (encoder.Run(MUSIC_ENCORE_OPEN, &config) != 0) return Explain(QV_E_FAIL, REFUSED, message);

  // Collected apart from the caller's stream, which stays as it was if anything fails.
  std::vector<std::byte> made;
  if (settings.Header == EAacHeader::Adif) Append(made, config.header, config.headerBytes);
  const auto frameLength = static_cast<size_t>(config.samplesPerFrame);
  std::vector<int16_t> input(frameLength * format.Channels);
  std::vector<uint8_t> output(static_cast<size_t>(config.maxFrameBytes));
  // Rounded up to whole frames, plus the lag. For 44100 sample frames and a frame length of 1024
  // that is 44 + 2 = 46 rounds, of which 45 are written.
  const size_t frames = (format.CountFrames(samples.size()) + frameLength - 1) / frameLength + ENCODER_LAG;
  for (size_t i = 0; i < frames; ++i) {
    TakeSamples(samples, format.SampleSize(), input);
    MusicEncoreFrame frame{input.data(), static_cast<int32_t>(std::span(input).size_bytes()), output.data(),
                           0, 0};
    if (encoder.Run(MUSIC_ENCORE_ENCODE, &frame) != 0) return Explain(QV_E_FAIL, encoder.text, message);
    if (i > 0) Append(made, output.data(), frame.outputBytes);
  }
  stream = std::move(made);
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return Explain(QV_E_OUTOFMEMORY, "failed to allocate target buffer", message);
}

Result DecodeAac(std::span<const std::byte> stream, WaveFormat& format, CBuffer<std::byte>& samples,
                 LoadAllowance* allowance, std::string* message) {
  Decoder decoder;
  MusicDecoreConfig config{stream.data(), stream.size()};
  Result result = ToResult(decoder.Run(MUSIC_DECORE_OPEN, &config));
  // Gives the format found on opening; DecodeFrames replaces it with that of the first frame it
  // keeps.
  format = GetDecodedFormat(config);
  if (result.Ok())
    result = DecodeFrames(decoder, stream.subspan(config.consumedBytes), format, samples,
                          DecodingMeter(allowance));
  // Anything but full success, a used-up allowance included, leaves no partial sound behind.
  if (result != QV_S_OK) samples.Clear();
  return result.Ok() ? result
                     : Explain(result, *decoder.text ? decoder.text : "Failed to read AAC data", message);
}

}  // namespace QV
