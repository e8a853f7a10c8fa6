// Speed and sound of the encoder beside libavcodec's. The counters: seconds of sound for a second of one
// core, the bit rate that came out, signal to noise in decibels, and noise over what the sound masks in
// decibels.

#include <benchmark/benchmark.h>

extern "C" {
#include <libavutil/opt.h>
#include <libavutil/tx.h>
}

#include <array>
#include <complex>
#include <string>

#include "tests/libs/aacenc/codec.h"
#include "tests/libs/aacenc/signals.h"

namespace Sonvex {
namespace {

constexpr int SAMPLE_RATE = 44100;
constexpr int SECONDS = 6;

// What either encoder made, in the form that Compare needs to decode and measure it. The delay is
// the number of samples by which the decoded sound lags behind the input; a wrong one would turn a
// good encoding into noise.
struct Encoded {
  std::vector<std::vector<uint8_t>> frames;
  std::vector<uint8_t> extraData;
  int delay;
};

Encoded EncodeHere(std::span<const Sound> channels, int bitRate) {
  // The bit rate is that of all channels together, but the configuration wants it for each: 128000
  // for stereo becomes 64000.
  const int count = static_cast<int>(channels.size());
  return {Encode(MakeConfig(SAMPLE_RATE, count, bitRate / count), Interleave(channels)).frames, {}, 2048};
}

Encoded EncodeThere(std::span<const Sound> channels, int bitRate, const char* coder) {
  AVCodecContext* context = avcodec_alloc_context3(avcodec_find_encoder_by_name("aac"));
  context->sample_rate = SAMPLE_RATE;
  context->bit_rate = bitRate;
  context->sample_fmt = AV_SAMPLE_FMT_FLTP;
  av_channel_layout_default(&context->ch_layout, static_cast<int>(channels.size()));
  // The coder has to be chosen before the codec is opened, since the options are read then.
  av_opt_set(context->priv_data, "aac_coder", coder, 0);
  avcodec_open2(context, nullptr, nullptr);
  // The extra data belongs to the context, so it is copied before the context is freed.
  Encoded result{
      {}, {context->extradata, context->extradata + context->extradata_size}, context->initial_padding};

  AVPacket* packet = av_packet_alloc();
  const size_t samples = channels[0].size();
  // Runs exactly one round past the end of the sound. That round sends a null frame, which tells
  // the encoder to hand out what it still holds.
  for (size_t start = 0; start < samples + FRAME_SAMPLES; start += FRAME_SAMPLES) {
    AVFrame* frame = start < samples ? av_frame_alloc() : nullptr;
    if (frame != nullptr) {
      frame->nb_samples = FRAME_SAMPLES;
      frame->format = context->sample_fmt;
      frame->sample_rate = SAMPLE_RATE;
      frame->pts = static_cast<int64_t>(start);
      av_channel_layout_copy(&frame->ch_layout, &context->ch_layout);
      av_frame_get_buffer(frame, 0);
      for (size_t i = 0; i < channels.size(); ++i) {
        auto* values = reinterpret_cast<float*>(frame->extended_data[i]);
        for (size_t j = 0; j < FRAME_SAMPLES; ++j) {
          // The encoder takes floats from -1 to 1. The last frame is filled up with silence.
          values[j] = start + j < samples ? static_cast<float>(channels[i][start + j]) / 32768 : 0;
        }
      }
    }
    avcodec_send_frame(context, frame);
    av_frame_free(&frame);
    // One frame sent may give no packet or several, so packets are taken until there are no more.
    while (avcodec_receive_packet(context, packet) == 0) {
      result.frames.emplace_back(packet->data, packet->data + packet->size);
      av_packet_unref(packet);
    }
  }
  av_packet_free(&packet);
  avcodec_free_context(&context);
  return result;
}

// The mean of noise over masking threshold, in bands of half a Bark up to where both encoders carry sound.
double NoiseToMask(std::span<const int16_t> sound, std::span<const float> decoded, size_t delay) {
  constexpr int SIZE = 2048, BANDS = 46;
  AVTXContext* context = nullptr;
  av_tx_fn transform = nullptr;
  const float scale = 1;
  av_tx_init(&context, &transform, AV_TX_FLOAT_FFT, 0, SIZE, &scale, 0);
  double sum = 0;
  int count = 0;
  // Windows overlap by half. One is measured only if it fits in the sound and, shifted by the
  // delay, in the decoded sound too.
  for (size_t start = 0; start + SIZE + delay <= std::min(sound.size(), decoded.size()); start += SIZE / 2) {
    // The sound is the real part, the error the imaginary one.
    alignas(64) std::array<std::complex<float>, SIZE> input, output;
    for (int i = 0; i < SIZE; ++i) {
      const float window = 0.5f - 0.5f * std::cos(2 * std::numbers::pi_v<float> * (i + 0.5f) / SIZE);
      const float sample = sound[start + i];
      input[i] = {window * sample, window * (sample - decoded[start + i + delay])};
    }
    transform(context, output.data(), input.data(), sizeof input[0]);
    std::array<double, BANDS> energies{}, noises{};
    for (int i = 1; i < SIZE / 2; ++i) {
      const double hertz = static_cast<double>(i) * SAMPLE_RATE / SIZE;
      // Hertz to Bark, at two bands for each Bark. Bin 46 is at about 990 Hz, or 8.45 Bark, and
      // falls into band 16. The 46 bands end at 23 Bark, near 11.4 kHz; since Bark grows with the
      // bin, the loop can stop at the first one beyond.
      const double bark = 13 * std::atan(0.00076 * hertz) + 3.5 * std::atan(hertz * hertz / 7500 / 7500);
      const size_t band = static_cast<size_t>(2 * bark);
      if (band >= BANDS) break;
      // One transform serves two real signals. The spectrum of the real part is half the sum of a
      // bin and its conjugated mirror, that of the imaginary part has the size of half their
      // difference; squared, the half becomes a quarter.
      const auto mirrored = std::conj(output[SIZE - i]);
      energies[band] += std::norm(output[i] + mirrored) / 4;
      noises[band] += std::norm(output[i] - mirrored) / 4;
    }
    for (int i = 0; i < BANDS; ++i) {
      // This floor also keeps the division below from dividing by zero in silence.
      double mask = 1e4;  // about what is heard in quiet
      // Each band masks itself at 6 dB below its energy, bands above it at 7.5 dB less for each
      // step, and bands below at 13.5 dB less. An energy of 1e8 adds about 2.5e7 to its own
      // threshold, 4.5e6 to the next band up and 1.1e6 to the next one down.
      for (int j = 0; j < BANDS; ++j)
        mask += energies[j] * std::pow(10, -0.6 - (i > j ? 0.75 : 1.35) * std::abs(i - j));
      sum += noises[i] / mask;
      ++count;
    }
  }
  av_tx_uninit(&context);
  // Ratios are averaged first and turned into decibels last, so a few bands with loud noise weigh
  // heavily. At 0 dB the mean noise just reaches the threshold.
  return 10 * std::log10(sum / count);
}

void Compare(benchmark::State& state, std::span<const Sound> channels, int bitRate,
             const std::string& encoder) {
  Encoded encoded;
  for (auto _ : state) {
    encoded =
        encoder == "Sonvex" ? EncodeHere(channels, bitRate) : EncodeThere(channels, bitRate, encoder.c_str());
  }
  size_t bytes = 0;
  for (const auto& frame : encoded.frames) bytes += frame.size();
  // Only encoding is timed. The result of the last round is decoded once, after the loop, for the
  // measurements.
  const auto decoded = Decoder(encoded.extraData).Decode(encoded.frames);
  double signalToNoise = 0, noiseToMask = 0;
  for (size_t i = 0; i < channels.size(); ++i) {
    signalToNoise += SignalToNoise(channels[i], decoded[i], encoded.delay) / channels.size();
    noiseToMask += NoiseToMask(channels[i], decoded[i], encoded.delay) / channels.size();
  }
  state.counters["realtime"] = benchmark::Counter(SECONDS * state.iterations(), benchmark::Counter::kIsRate);
  state.counters["kbit/s"] = bytes * 8.0 * SAMPLE_RATE / FRAME_SAMPLES / encoded.frames.size() / 1000;
  state.counters["SNR"] = signalToNoise;
  state.counters["NMR"] = noiseToMask;
}

}  // namespace
}  // namespace Sonvex

// The benchmarks are registered at run time, 2 sounds x 2 bit rates x 3 encoders = 12, which has
// to be done before they are run.
int main(int argc, char** argv) {
  using namespace Sonvex;
  constexpr int SAMPLES = SECONDS * SAMPLE_RATE;
  static const struct {
    const char* name;
    std::vector<Sound> channels;
  } sounds[] = {
      {"music", {MakeMusic(SAMPLES, SAMPLE_RATE, 1), MakeMusic(SAMPLES, SAMPLE_RATE, 2)}},
      {"speech", {MakeSpeech(SAMPLES, SAMPLE_RATE)}},
  };
  for (const auto& [name, channels] : sounds) {
    for (const int bitRate : {64000, 128000}) {
      for (const std::string encoder : {"Sonvex", "twoloop", "fast"}) {
        const std::string title = std::string(name) + "/" + std::to_string(bitRate / 1000) + "k/" + encoder;
        // The channels are captured by reference, which holds because the sounds are static. The
        // encoder's name is a loop variable and has to be copied.
        benchmark::RegisterBenchmark(title.c_str(), [&channels = channels, bitRate,
                                                     encoder](benchmark::State& state) {
          Compare(state, channels, bitRate, encoder);
        })->Unit(benchmark::kMillisecond);
      }
    }
  }
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
