#include "libs/aacenc/sonvex.h"

#include <gmock/gmock.h>

#include "tests/libs/aacenc/codec.h"
#include "tests/libs/aacenc/signals.h"

namespace Sonvex {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::SizeIs;

constexpr int ADIF = 0, ADTS = 1, RAW = 2;
constexpr int CONSTANT_SIZE = 0x10;
constexpr int DELAY = 2 * FRAME_SAMPLES;

// What a decoder needs to know of an ADIF stream: an MPEG-4 configuration that ends in the header's own
// program configuration, which starts at its bit 83.
std::vector<uint8_t> ConfigFromAdif(std::span<const uint8_t> header) {
  const int rateIndex = header[11] >> 3 & 15;
  std::vector<uint8_t> config{static_cast<uint8_t>(2 << 3 | rateIndex >> 1),
                              static_cast<uint8_t>(rateIndex << 7)};
  for (size_t i = 83 / 8; i < header.size(); ++i) {
    const int next = i + 1 < header.size() ? header[i + 1] : 0;
    config.push_back(static_cast<uint8_t>(header[i] << 3 | next >> 5));
  }
  return config;
}

std::vector<std::vector<float>> Decode(const Encoding& encoding, int headerType) {
  std::vector<uint8_t> extraData;
  if (headerType == ADIF) extraData = ConfigFromAdif(encoding.header);
  if (headerType == RAW) extraData.assign(&encoding.decoderConfig[30], &encoding.decoderConfig[32]);
  return Decoder(extraData).Decode(encoding.frames);
}

// The decoder has its own order of channels: the one that fits best.
double BestSignalToNoise(const Sound& sound, const std::vector<std::vector<float>>& decoded) {
  double best = -100;
  for (const auto& channel : decoded) best = std::max(best, SignalToNoise(sound, channel, DELAY));
  return best;
}

struct Layout {
  int channels, lfe;
};

class StreamTest : public testing::TestWithParam<std::tuple<int, Layout, int>> {};

TEST_P(StreamTest, GivesTheSoundBackWithLessNoiseForMoreBits) {
  const auto [sampleRate, layout, headerType] = GetParam();
  std::vector<Sound> channels;
  for (int i = 0; i < layout.channels; ++i) channels.push_back(MakeMusic(8 * FRAME_SAMPLES, sampleRate, i));
  if (layout.lfe != 0) channels.back() = MakeTone(8 * FRAME_SAMPLES, 9000, 0.002);
  const Sound samples = Interleave(channels);

  std::vector<double> least(channels.size(), 8);
  for (const double bitsPerSample : {0.75, 1.5}) {
    MusicEncoreConfig config =
        MakeConfig(sampleRate, layout.channels, static_cast<int>(sampleRate * bitsPerSample), headerType);
    config.lfe = layout.lfe;
    const auto decoded = Decode(Encode(config, samples), headerType);
    ASSERT_EQ(Decoder::Complaints(), "");
    ASSERT_THAT(decoded, SizeIs(channels.size()));
    for (size_t i = 0; i < channels.size(); ++i) {
      const double ratio = BestSignalToNoise(channels[i], decoded);
      EXPECT_GT(ratio, least[i]) << "channel " << i << " at " << bitsPerSample << " bits a sample";
      least[i] = std::min(ratio + 2, 30.0);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Rates, StreamTest,
                         testing::Combine(testing::Values(96000, 88200, 64000, 48000, 44100, 32000, 24000,
                                                          22050, 16000, 12000, 11025, 8000),
                                          testing::Values(Layout{1, 0}, Layout{2, 0}, Layout{6, 1}),
                                          testing::Values(ADIF, ADTS)));

TEST(Sonvex, SurvivesHardSounds) {
  constexpr int SAMPLES = 20 * FRAME_SAMPLES;
  const struct {
    const char* name;
    Sound sound;
    double leastRatio;
  } cases[] = {
      {"full-scale square wave", MakeSound(SAMPLES, [](int i) { return i / 50 % 2 == 0 ? 32767 : -32768; }),
       15},
      {"full-scale sum of squares", MakeSound(SAMPLES, [](int i) { return (i * i / 7 % 2) * 65535 - 32768; }),
       0},
      {"constant", MakeSound(SAMPLES, [](int) { return -32768; }), 25},
      {"clicks", MakeSound(SAMPLES, [](int i) { return i % 1500 == 0 ? 32767 : 0; }), 3},
      {"one sample", {20000}, 0},
      {"one step", MakeSound(SAMPLES, [](int i) { return i / 20 % 2; }), -1},
      {"sweep", MakeSweep(SAMPLES, 30000, 0.3), 30},
      {"speech", MakeSpeech(SAMPLES, 44100), 20},
  };
  for (const auto& [name, sound, leastRatio] : cases) {
    for (const int toolFlags : {0, CONSTANT_SIZE}) {
      for (const int bitRate : {24000, 64000, 256000}) {
        SCOPED_TRACE(testing::Message() << name << ", flags " << toolFlags << ", " << bitRate << " bit/s");
        MusicEncoreConfig config = MakeConfig(44100, 1, bitRate);
        config.toolFlags = toolFlags;
        std::string message;
        const Encoding encoding = Encode(config, sound, &message);
        EXPECT_EQ(message, "");
        const auto decoded = Decode(encoding, ADTS);
        EXPECT_EQ(Decoder::Complaints(), "");
        ASSERT_THAT(decoded, SizeIs(1));
        EXPECT_GT(SignalToNoise(sound, decoded[0], DELAY), bitRate < 64000 ? -1 : leastRatio);
      }
    }
  }
}

TEST(Sonvex, SilenceTakesNoMoreThanItsFrame) {
  const Encoding encoding = Encode(MakeConfig(44100, 2, 64000, RAW), Sound(10 * FRAME_SAMPLES));
  EXPECT_THAT(encoding.frames, Each(SizeIs(11)));
  const auto decoded = Decode(encoding, RAW);
  EXPECT_EQ(Decoder::Complaints(), "");
  EXPECT_THAT(decoded, ElementsAre(Each(0), Each(0)));
}

TEST(Sonvex, HoldsTheBitRate) {
  const Sound left = MakeMusic(3 * 44100, 44100, 1), right = MakeSpeech(3 * 44100, 44100);
  for (const int toolFlags : {0, CONSTANT_SIZE}) {
    for (const int channels : {1, 2}) {
      for (const int bitRate : {16000, 32000, 64000, 96000}) {
        SCOPED_TRACE(testing::Message() << channels << " channels, flags " << toolFlags << ", " << bitRate);
        MusicEncoreConfig config = MakeConfig(44100, channels, bitRate);
        config.toolFlags = toolFlags;
        const Encoding encoding = Encode(config, channels == 1 ? left : Interleave(std::array{left, right}));
        const double wanted = channels * bitRate * 1024.0 / 44100 / 8;
        EXPECT_NEAR(encoding.Bytes() / wanted / encoding.frames.size(), 1, 0.05);
        if (toolFlags == 0) continue;
        for (const auto& frame : encoding.frames) EXPECT_GE(frame.size() + 1, wanted);
      }
    }
  }
}

TEST(Sonvex, KeepsGoingWithRoomForLittleMoreThanSilence) {
  MusicEncoreConfig config = MakeConfig(44100, 1, 4000);
  config.toolFlags = CONSTANT_SIZE;
  EXPECT_THAT(Encode(config, MakeMusic(20 * FRAME_SAMPLES, 44100, 1)).frames, SizeIs(22));
}

TEST(Sonvex, DescribesTheStream) {
  const struct {
    int channels, lfe, headerType;
    std::vector<uint8_t> header;
  } cases[] = {
      {2, 0, ADTS, {0xFF, 0xF9, 0x50, 0x80, 0x00, 0xFF, 0xFC}},
      {2,
       0,
       ADIF,
       {0x41, 0x44, 0x49, 0x46, 0x00, 0x3E, 0x80, 0x00, 0x00, 0x00, 0x00, 0xA0, 0x80, 0x00, 0x04, 0x00,
        0x00}},
      {6,
       1,
       ADIF,
       {0x41, 0x44, 0x49, 0x46, 0x00, 0xBB, 0x80, 0x00, 0x00, 0x00, 0x00, 0xA1, 0x80, 0x20, 0x00, 0x21, 0x10,
        0x00}},
      {2, 0, RAW, {}},
  };
  for (const auto& [channels, lfe, headerType, header] : cases) {
    MusicEncoreConfig config = MakeConfig(44100, channels, 64000, headerType);
    config.lfe = lfe;
    config.adtsProtectionAbsent = 0;  // no checksum is written all the same
    EXPECT_THAT(Encode(config, {}).header, ElementsAreArray(header));
  }

  MusicEncoreConfig config = MakeConfig(44100, 2, 64000);
  void* handle = nullptr;
  ASSERT_EQ(ZEVirovUrodor(&handle, MUSIC_ENCORE_OPEN, &config, nullptr), 0);
  EXPECT_EQ(config.samplesPerFrame, 1024);
  EXPECT_EQ(config.maxFrameBytes, 516);
  EXPECT_EQ(config.opened, 1);
  EXPECT_THAT(std::vector(config.decoderConfig, config.decoderConfig + config.decoderConfigBytes),
              ElementsAre('e', 's', 'd', 's', 0, 0, 0, 0, 3, 25, 0, 0, 0, 4, 17, 64, 0x15, 0, 2, 4, 0, 1,
                          0xF4, 0, 0, 0, 0xFA, 0, 5, 2, 0x12, 0x10, 6, 1, 2, 0, 0));
  EXPECT_EQ(ZEVirovUrodor(&handle, MUSIC_ENCORE_CLOSE, nullptr, nullptr), 0);
  EXPECT_EQ(handle, nullptr);
  EXPECT_EQ(ZEVirovUrodor(&handle, MUSIC_ENCORE_CLOSE, nullptr, nullptr), 0);
  EXPECT_EQ(ZEVirovUrodor(&handle, 2, nullptr, nullptr), 0);
}

TEST(Sonvex, RefusesWhatItCannotEncode) {
  const struct {
    const char* message;
    void (*change)(MusicEncoreConfig&);
  } cases[] = {
      {"Profile setup error", [](MusicEncoreConfig& config) { config.profile = 4; }},
      {"Profile setup error", [](MusicEncoreConfig& config) { config.profile = -1; }},
      {"GetMaxPredSfb: unsupported sampling rate",
       [](MusicEncoreConfig& config) { config.sampleRate = 44000; }},
      {"GetMaxPredSfb: unsupported sampling rate", [](MusicEncoreConfig& config) { config.sampleRate = 0; }},
      {"", [](MusicEncoreConfig& config) { config.channels = 0; }},
      {"", [](MusicEncoreConfig& config) { config.channels = 7; }},
      {"", [](MusicEncoreConfig& config) { config.bitRatePerChannel = 0; }},
      {"", [](MusicEncoreConfig& config) { config.bitRatePerChannel = INT32_MAX; }},
      {"", [](MusicEncoreConfig& config) { config.lfe = 1; }},
  };
  for (const auto& [message, change] : cases) {
    MusicEncoreConfig config = MakeConfig(44100, 2, 64000, ADIF);
    change(config);
    char text[64] = "";
    void* handle = &config;
    EXPECT_EQ(ZEVirovUrodor(&handle, MUSIC_ENCORE_OPEN, &config, text), 1);
    EXPECT_STREQ(text, message);
    EXPECT_EQ(handle, &config);
    EXPECT_EQ(config.opened, 0);
  }

  // A frame that has no room even for silence.
  std::string message;
  EXPECT_THAT(Encode(MakeConfig(96000, 1, 8000), Sound(FRAME_SAMPLES), &message).frames, SizeIs(0));
  EXPECT_EQ(message, "Quatization coding Error !!");
}

TEST(Sonvex, EncodersDoNotDisturbEachOther) {
  const Sound sounds[] = {MakeMusic(10 * FRAME_SAMPLES, 44100, 3), MakeSpeech(10 * FRAME_SAMPLES, 22050)};
  MusicEncoreConfig configs[] = {MakeConfig(44100, 1, 64000), MakeConfig(22050, 1, 24000)};
  const Encoding alone[] = {Encode(configs[0], sounds[0]), Encode(configs[1], sounds[1])};
  void* handles[2] = {};
  for (int i = 0; i < 2; ++i)
    ASSERT_EQ(ZEVirovUrodor(&handles[i], MUSIC_ENCORE_OPEN, &configs[i], nullptr), 0);
  for (int frame = 0; frame < 10; ++frame) {
    for (int i = 0; i < 2; ++i) {
      std::vector<uint8_t> output(configs[i].maxFrameBytes);
      MusicEncoreFrame record{&sounds[i][frame * FRAME_SAMPLES], 0, output.data(), 0, 0};
      ASSERT_EQ(ZEVirovUrodor(&handles[i], MUSIC_ENCORE_ENCODE, &record, nullptr), 0);
      output.resize(record.outputBytes);
      EXPECT_EQ(output, alone[i].frames[frame]);
    }
  }
  for (void*& handle : handles) ZEVirovUrodor(&handle, MUSIC_ENCORE_CLOSE, nullptr, nullptr);
}

}  // namespace
}  // namespace Sonvex
