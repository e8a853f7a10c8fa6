// Saving and loading a minute of stereo, beside the encoder and the decoder alone.

#include <benchmark/benchmark.h>

#include "engine/audio/audio_classes.h"
#include "engine/audio/audio_data.h"
#include "platform/aac/decoder.h"
#include "tests/engine/core/content.h"
#include "tests/libs/aacenc/codec.h"
#include "tests/libs/aacenc/signals.h"

namespace QV::Testing {
namespace {

constexpr int RATE = 44100;

const Sonvex::Sound& GetMinute() {
  static const Sonvex::Sound sound = Sonvex::Interleave(
      std::array{Sonvex::MakeMusic(60 * RATE, RATE, 1), Sonvex::MakeSpeech(60 * RATE, RATE)});
  return sound;
}

CPointer<CAudioData> MakeClip() {
  RegisterAudioClasses();
  const auto clip = MakeObject<CAudioData>();
  clip->Format = WaveFormat::Pcm(RATE, 16, 2);
  clip->EnableEmbed = true;
  clip->EmbedFormat = AEF_ACC;
  static_cast<void>(clip->SetPcmData(std::as_bytes(std::span(GetMinute()))));
  return clip;
}

void EncoderAlone(benchmark::State& state) {
  const Sonvex::Sound& sound = GetMinute();
  for (auto _ : state) {
    MusicEncoreConfig config = Sonvex::MakeConfig(RATE, 2, 64000, 0);
    void* handle = nullptr;
    ZEVirovUrodor(&handle, MUSIC_ENCORE_OPEN, &config, nullptr);
    std::vector<uint8_t> output(config.maxFrameBytes);
    for (size_t i = 0; i + 2048 <= sound.size(); i += 2048) {
      MusicEncoreFrame frame{&sound[i], 0, output.data(), 0, 0};
      ZEVirovUrodor(&handle, MUSIC_ENCORE_ENCODE, &frame, nullptr);
    }
    ZEVirovUrodor(&handle, MUSIC_ENCORE_CLOSE, nullptr, nullptr);
  }
}

void SaveMinute(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    const auto clip = MakeClip();
    state.ResumeTiming();
    benchmark::DoNotOptimize(SaveRoot(clip));
  }
}

// Frames whose lengths are known, to floats that nobody keeps.
void LibraryAlone(benchmark::State& state) {
  Sonvex::Encoding encoding = Sonvex::Encode(Sonvex::MakeConfig(RATE, 2, 64000), GetMinute());
  for (auto _ : state) {
    AVCodecContext* context = avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_AAC));
    avcodec_open2(context, nullptr, nullptr);
    AVPacket* packet = av_packet_alloc();
    AVFrame* frame = av_frame_alloc();
    for (std::vector<uint8_t>& bytes : encoding.frames) {
      packet->data = bytes.data();
      packet->size = static_cast<int>(bytes.size());
      avcodec_send_packet(context, packet);
      avcodec_receive_frame(context, frame);
    }
    av_frame_free(&frame);
    av_packet_free(&packet);
    avcodec_free_context(&context);
  }
}

// The stored stream, to samples in memory that is there already.
void DecoderAlone(benchmark::State& state) {
  Bytes stream;
  static_cast<void>(MakeClip()->EncodeEmbeddedAac(128000, stream));
  Sonvex::Sound sound(GetMinute().size() + 2 * MUSIC_DECORE_MAX_CHANNELS * MUSIC_DECORE_MAX_SAMPLES);
  for (auto _ : state) {
    void* handle = nullptr;
    MusicDecoreConfig config{stream.data(), stream.size()};
    VARuzezOzidev(&handle, MUSIC_DECORE_OPEN, &config, nullptr);
    for (size_t read = config.consumedBytes, written = 0; read < stream.size();) {
      MusicDecoreFrame frame{&stream[read], stream.size() - read, &sound[written]};
      if (VARuzezOzidev(&handle, MUSIC_DECORE_DECODE, &frame, nullptr))
        return state.SkipWithError("not decoded");
      read += frame.consumedBytes;
      written += frame.pcmBytes / 2;
    }
    VARuzezOzidev(&handle, MUSIC_DECORE_CLOSE, nullptr, nullptr);
  }
}

void LoadMinute(benchmark::State& state) {
  const Bytes file = SaveRoot(MakeClip());
  for (auto _ : state) {
    if (LoadRoot<CAudioData>(file)->GetClipDuration() < 60000) return state.SkipWithError("not decoded");
  }
}

BENCHMARK(EncoderAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveMinute)->Unit(benchmark::kMillisecond);
BENCHMARK(LibraryAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(DecoderAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadMinute)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV::Testing
