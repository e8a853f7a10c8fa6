/*
 * Checks an AAC decoder through its one entry point, with streams from libavcodec's encoder. The
 * fixture encodes two signals into raw frames, MakeStream sets an ADIF header ahead of them or an
 * ADTS header before each, and Decode opens, feeds and closes the decoder over the result. The
 * tests compare sizes and sound with the source, run out of memory at a chosen allocation, and
 * damage bytes. The allocation to fail is a countdown that the replaced posix_memalign shares with
 * one test, below zero while nothing is to fail.
 */
#include "platform/aac/decoder.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

extern "C" {
#include <libavcodec/avcodec.h>
}

#include <array>
#include <cerrno>
#include <cstdlib>

#include "tests/libs/aacenc/signals.h"

// Of the decoder's large allocations, the one with this number fails.
static int failingAllocation = -1;

extern "C" [[gnu::visibility("default")]] int posix_memalign(void** memory, size_t alignment,
                                                             size_t size) noexcept {
  // RTLD_NEXT finds the definition after this one in the search order, the one that really
  // allocates; a plain call by name would come back here.
  static const auto next = reinterpret_cast<decltype(&posix_memalign)>(dlsym(RTLD_NEXT, "posix_memalign"));
  // Smaller requests don't count, as the first condition skips the decrement. Set to 2, the number
  // goes 2, 1, 0, and the third large request fails and leaves -1.
  if (size > 100000 && failingAllocation-- == 0) return errno = ENOMEM;
  return next(memory, alignment, size);
}

namespace QV {
namespace {

using Bytes = std::vector<std::byte>;
using Sonvex::Sound;

constexpr int RATE = 48000, RATE_INDEX = 3, LENGTH = 20 * 1024;

// Fields as pairs of a width and a value, filled up to a byte.
void PutBits(Bytes& bytes, std::initializer_list<std::pair<int, size_t>> fields) {
  // Counts from zero in each call, so a call starts on a new byte and leaves the rest of its last
  // one zero: {2, 1}, {4, 3} gives 0100 1100.
  int used = 0;
  for (const auto& [bits, value] : fields) {
    for (int bit = bits - 1; bit >= 0; --bit, ++used) {
      if (used % 8 == 0) bytes.emplace_back();
      bytes.back() |= static_cast<std::byte>((value >> bit & 1) << (7 - used % 8));
    }
  }
}

// libavcodec's own encoder, which uses the short windows, joint stereo and noise tools that Sonvex doesn't.
std::vector<Bytes> EncodeElsewhere(const std::array<Sound, 2>& sound) {
  AVCodecContext* context = avcodec_alloc_context3(avcodec_find_encoder_by_name("aac"));
  context->log_level_offset = 128;
  context->sample_rate = RATE;
  context->bit_rate = 192000;
  context->sample_fmt = AV_SAMPLE_FMT_FLTP;
  av_channel_layout_default(&context->ch_layout, 2);
  avcodec_open2(context, nullptr, nullptr);
  AVPacket* packet = av_packet_alloc();
  AVFrame* frame = av_frame_alloc();
  std::vector<Bytes> frames;
  // Runs once more at start == LENGTH, where a null frame has the encoder give out the packets it
  // still holds back.
  for (int start = 0; start <= LENGTH; start += 1024) {
    // av_frame_unref resets these fields below, so each round sets them again.
    frame->nb_samples = 1024;
    frame->format = context->sample_fmt;
    frame->pts = start;
    av_channel_layout_default(&frame->ch_layout, 2);
    av_frame_get_buffer(frame, 0);
    for (int i = 0; i < 2048 && start < LENGTH; ++i)
      reinterpret_cast<float*>(frame->data[i % 2])[i / 2] = sound[i % 2][start + i / 2] / 32768.0f;
    avcodec_send_frame(context, start < LENGTH ? frame : nullptr);
    av_frame_unref(frame);
    while (avcodec_receive_packet(context, packet) == 0) {
      const auto bytes = std::as_bytes(std::span(packet->data, packet->size));
      frames.emplace_back(bytes.begin(), bytes.end());
    }
  }
  av_frame_free(&frame);
  av_packet_free(&packet);
  avcodec_free_context(&context);
  return frames;
}

// The ADIF header has all that is optional: a copyright, couplings, a mixdown and a comment.
Bytes MakeStream(const std::vector<Bytes>& frames, bool adts, size_t adtsChannels = 2) {
  Bytes stream;
  if (!adts) {
    PutBits(stream, {{32, 0x41444946},
                     {1, 1},
                     {36, 77},
                     {36, 78},
                     {3, 1},
                     {23, 192000},
                     {4, 0},
                     {4, 0},
                     {2, 1},
                     {4, RATE_INDEX},
                     {4, 1},
                     {13, 0},
                     {4, 4},
                     {2, 0},
                     {4, 9},
                     {5, 16},
                     {20, 0}});
    // The comment has to start on a byte, hence a call of its own: the fields above are 197 bits,
    // which the first call fills up to 25 bytes.
    PutBits(stream, {{8, 2}, {16, 0x6869}});
  }
  for (const Bytes& frame : frames) {
    // The fields make 56 bits, the 7 bytes that the frame length has to include.
    if (adts)
      PutBits(stream, {{16, 0xFFF1},
                       {2, 1},
                       {4, RATE_INDEX},
                       {4, adtsChannels},
                       {4, 0},
                       {13, frame.size() + 7},
                       {13, 0x1FFC}});
    stream.insert(stream.end(), frame.begin(), frame.end());
  }
  return stream;
}

struct Decoded {
  int result;
  MusicDecoreConfig config;
  std::vector<size_t> frameSizes;
  std::vector<float> channels[2];
};

// Shows the decoder no more than a small window at a time.
Decoded Decode(std::span<const std::byte> stream) {
  Decoded decoded{0, {stream.data(), std::min<size_t>(stream.size(), 100)}, {}, {}};
  void* handle = nullptr;
  decoded.result = VARuzezOzidev(&handle, MUSIC_DECORE_OPEN, &decoded.config, nullptr);
  stream = stream.subspan(decoded.config.consumedBytes);
  std::vector<int16_t> samples(MUSIC_DECORE_MAX_CHANNELS * MUSIC_DECORE_MAX_SAMPLES);
  while (decoded.result == 0 && !stream.empty()) {
    MusicDecoreFrame frame{stream.data(), std::min<size_t>(stream.size(), 1500), samples.data()};
    decoded.result = VARuzezOzidev(&handle, MUSIC_DECORE_DECODE, &frame, nullptr);
    if (decoded.result != 0) break;
    EXPECT_GT(frame.consumedBytes, 0u);
    decoded.frameSizes.push_back(frame.consumedBytes);
    for (size_t i = 0; i < frame.pcmBytes / 2; ++i) decoded.channels[i % 2].push_back(samples[i]);
    stream = stream.subspan(frame.consumedBytes);
  }
  VARuzezOzidev(&handle, MUSIC_DECORE_CLOSE, nullptr, nullptr);
  EXPECT_EQ(handle, nullptr);
  return decoded;
}

class AacDecoder : public testing::Test {
 protected:
  const std::array<Sound, 2> sound{Sonvex::MakeMusic(LENGTH, RATE, 1), Sonvex::MakeSpeech(LENGTH, RATE)};
  const std::vector<Bytes> frames = EncodeElsewhere(sound);
};

TEST_F(AacDecoder, DecodesAnotherEncodersFramesOneByOneUnderBothHeaders) {
  const Decoded adif = Decode(MakeStream(frames, false)), adts = Decode(MakeStream(frames, true));
  for (const Decoded* decoded : {&adif, &adts}) {
    ASSERT_EQ(decoded->result, MUSIC_DECORE_OK);
    EXPECT_EQ(decoded->config.sampleRate, RATE);
    EXPECT_EQ(decoded->config.channels, 2);
    ASSERT_EQ(decoded->frameSizes.size(), frames.size());
    for (size_t i = 0; i < frames.size(); ++i)
      EXPECT_EQ(decoded->frameSizes[i], frames[i].size() + (decoded == &adts ? 7 : 0));
  }
  // Coding loses detail, so the sound is only held to a ratio against its source, while the two
  // decoded streams must agree sample for sample.
  for (int channel = 0; channel < 2; ++channel) {
    EXPECT_GT(Sonvex::SignalToNoise(sound[channel], adif.channels[channel], 1024), 15);
    EXPECT_EQ(adif.channels[channel], adts.channels[channel]);  // finding a frame's end leaves no trace
  }
}

// Stereo frames under headers that say mono have the library allocate again where it forgets why that failed.
TEST_F(AacDecoder, NeverTakesAShortageOfMemoryForDamage) {
  const Bytes stream = MakeStream(frames, true, 1);
  int failures = 0;
  // Fails the first large allocation, then the second and so on, with a whole decode each time. A
  // failure that happened leaves the countdown below zero. With three such allocations, round 3
  // ends at 0, which stops the loop; the exchange also turns the failing off again.
  for (;; ++failures) {
    failingAllocation = failures;
    const int result = Decode(stream).result;
    if (std::exchange(failingAllocation, -1) >= 0) break;
    EXPECT_EQ(result, MUSIC_DECORE_NO_MEMORY) << failures;
  }
  EXPECT_GT(failures, 1);
  EXPECT_EQ(Decode(stream).result, MUSIC_DECORE_OK);
}

TEST_F(AacDecoder, RefusesDamageWithoutPrinting) {
  testing::internal::CaptureStderr();
  std::minstd_rand random(1);
  for (const bool adts : {false, true}) {
    const Bytes stream = MakeStream({frames.begin(), frames.begin() + 4}, adts);
    // An empty stream never enters the decoding loop, so opening has to refuse it. The other sizes
    // end inside a header or a frame.
    for (const size_t size : {size_t{0}, size_t{6}, size_t{20}, stream.size() - 30})
      EXPECT_EQ(Decode(std::span(stream).first(size)).result, MUSIC_DECORE_FAILED) << size;
    // Odd rounds hit the first 40 bytes, where the ADIF header lies, and even ones any byte. A
    // changed byte may still decode, so the result isn't checked; the fixed seed repeats the same
    // damage in each run.
    for (int i = 0; i < 300; ++i) {
      Bytes damaged = stream;
      damaged[random() % (i % 2 ? 40 : damaged.size())] = static_cast<std::byte>(random());
      Decode(damaged);
    }
  }
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

}  // namespace
}  // namespace QV
