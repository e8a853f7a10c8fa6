/*
 * Tests how wave sounds are read, written, converted and stored. Small helpers put RIFF files
 * together byte by byte; the fixture writes such a file to a temporary folder and reads it into
 * its one wave, which is reused from read to read. Samples are compared through GetSample, which
 * gives 16-bit values whatever width is stored, or as raw bytes where the stored form matters.
 */
#include "engine/audio/wave.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "tests/engine/core/content.h"
#include "tests/libs/blockstore/temporary_folder.h"

namespace QV::Testing {
namespace {

using testing::ElementsAre;
using Sample = CQVWave::Sample;

template <typename... Values>
Bytes Of(const Values&... values) {
  return (ByteWriter() << ... << values).bytes;
}

// The size counts the body alone, and a body of odd length is followed by one zero byte: 3 bytes
// take 4 + 4 + 3 + 1 = 12.
Bytes Chunk(std::string_view name, const Bytes& body) {
  return (ByteWriter().Text(name) << static_cast<uint32_t>(body.size()) << body << Bytes(body.size() % 2))
      .bytes;
}

Bytes Riff(const Bytes& chunks) {
  return Chunk("RIFF", (ByteWriter().Text("WAVE") << chunks).bytes);
}

CQVWave MakeWave(const WaveFormat& format, const Bytes& samples) {
  CQVWave wave;
  wave.SetWaveFormat(format);
  EXPECT_TRUE(wave.AllocateSamples(static_cast<uint32_t>(samples.size())));
  wave.SetDataLength(static_cast<uint32_t>(samples.size()));
  std::ranges::copy(samples, wave.GetSampleBuffer());
  return wave;
}

std::vector<int> FirstChannel(const CQVWave& wave) {
  std::vector<int> values;
  for (uint32_t i = 0; i < wave.GetFrameCount(); ++i) values.push_back(wave.GetSample(i).First);
  return values;
}

struct Watcher final : CWaveProgress {
  std::vector<float> values;
  bool cancels = false;
  void SetValue(float percent) override { values.push_back(percent); }
  bool IsCancelled() override { return cancels; }
};

class Wave : public testing::Test {
 protected:
  Wave() { std::filesystem::create_directory(folder.Store()); }

  EWaveRead Read(const Bytes& file, uint32_t preset = 0, CWaveProgress* progress = nullptr) {
    EXPECT_EQ(WriteWholeFile(path, file), QV_S_OK);
    return wave.ReadWaveFile(path, preset, progress);
  }

  const TemporaryFolder folder;
  // Has to stay below folder, since members are initialized in order of declaration and this one
  // uses the folder's name.
  const std::u16string path = folder.StoreName() + u"sound.wav";
  CQVWave wave;
};

TEST_F(Wave, ReadsSamplesThatDoNotFillTheirBytes) {
  for (const auto& [bits, size] : {std::pair<uint16_t, uint16_t>(12, 2), {20, 3}}) {
    const WaveFormat format{WAVE_FORMAT_PCM, 1, 8000, 8000u * size, size, bits};
    // The sample sits in the upper bits of its bytes. For 20 bits, low adds one zero byte below
    // 0x1230; for 12 bits it is empty.
    const Bytes low(size - 2u), samples = Of(low, int16_t{0x1230}, low, int16_t{-0x4560});
    ASSERT_EQ(Read(Riff(Of(Chunk("fmt ", Of(format)), Chunk("data", samples)))), EWaveRead::Ok);
    EXPECT_THAT(FirstChannel(wave), ElementsAre(0x1230, -0x4560)) << bits;
  }
}

TEST_F(Wave, ReadsFilesAsOtherProgramsWriteThem) {
  const WaveFormat format = WaveFormat::Pcm(48000, 24, 1);
  WaveFormat extensible = format;
  extensible.FormatTag = 0xFFFE;
  // Little-endian 24-bit values 0x000100, 0xFFFFFF and 0x800000, whose upper two bytes are 1, -1
  // and -32768.
  const Bytes samples = Of(std::array<uint8_t, 9>{0, 1, 0, 0xFF, 0xFF, 0xFF, 0, 0, 0x80});
  const Bytes plain = Chunk("fmt ", Of(format)), data = Chunk("data", samples);
  // In turn: extra chunks of odd size, an extensible header, data ahead of the format, and a data
  // size of 0x7FFFF000 with ten bytes behind it. The tenth byte makes no whole 3-byte frame and is
  // dropped.
  for (const Bytes& chunks :
       {Of(Chunk("JUNK", Bytes(3)), Chunk("fmt ", Of(format, Bytes(2))), Chunk("LIST", Bytes(7)), data,
           Chunk("id3 ", Bytes(1))),
        Of(Chunk("fmt ", Of(extensible, int16_t{22}, int16_t{24}, 4, 1, Bytes(12))), Chunk("fact", Of(3)),
           data),
        Of(data, plain), Of(plain, ByteWriter().Text("data").bytes, 0x7FFFF000, samples, Bytes(1))}) {
    ASSERT_EQ(Read(Riff(chunks)), EWaveRead::Ok);
    EXPECT_EQ(wave.GetWaveFormat(), format);
    EXPECT_THAT(FirstChannel(wave), ElementsAre(1, -1, -32768));
  }

  // Given no path, the wave goes back to the file it was read from. That file held the last
  // variant, so the comparison shows a data size corrected to 9.
  ASSERT_TRUE(wave.WriteWaveFile({}));
  Bytes written;
  ASSERT_EQ(ReadWholeFile(path, written), QV_S_OK);
  EXPECT_EQ(written, Riff(Of(plain, data)));
}

TEST_F(Wave, SaysWhyAFileIsNotRead) {
  const Bytes data = Chunk("data", Bytes(20000)), format = Of(WaveFormat::Pcm(8000, 16, 1));
  // The rates lie just outside 8000 to 48000, and tag 3 is refused both in a plain header and
  // inside an extensible one. A data chunk two bytes short of its size fails, unlike the huge size
  // accepted above.
  const std::tuple<Bytes, Bytes, EWaveRead> cases[] = {
      {Of(WaveFormat::Pcm(7999, 16, 1)), data, EWaveRead::BadRate},
      {Of(WaveFormat::Pcm(48001, 16, 1)), data, EWaveRead::BadRate},
      {Of(WaveFormat::Pcm(8000, 40, 1)), data, EWaveRead::TooManyBits},
      {Of(WaveFormat{3, 1, 8000, 32000, 4, 32}), data, EWaveRead::NotPcm},
      {Of(WaveFormat{0xFFFE, 1, 8000, 32000, 4, 32}, Bytes(8), 3, Bytes(12)), data, EWaveRead::NotPcm},
      {Bytes(format.begin(), format.end() - 2), data, EWaveRead::NotConverted},
      {format, {}, EWaveRead::Failed},
      {format, Chunk("data", {}), EWaveRead::Failed},
      {format, Bytes(data.begin(), data.end() - 2), EWaveRead::Failed}};
  for (const auto& [stored, rest, result] : cases)
    EXPECT_EQ(Read(Riff(Of(Chunk("fmt ", stored), rest))), result);

  const Bytes file = Riff(Of(Chunk("fmt ", format), data));
  EXPECT_EQ(Read(file, 3), EWaveRead::NotConverted);
  ASSERT_EQ(Read(file, 0x80000000), EWaveRead::Ok);
  EXPECT_EQ(wave.GetWaveFormat(), (WaveFormat{1, 2, 16000, 32000, 2, 8}));
  EXPECT_EQ(wave.GetFrameCount(), 20000u);
  Watcher watcher;
  watcher.cancels = true;
  EXPECT_EQ(Read(file, 0, &watcher), EWaveRead::Failed);
  // The first report comes at 8192 of 20000 bytes, which is 40.96 percent; cancelling there leaves
  // the wave empty, with nothing to write.
  EXPECT_THAT(watcher.values, ElementsAre(40.96f));
  EXPECT_EQ(wave.GetDataLength(), 0u);
  EXPECT_FALSE(wave.WriteWaveFile(path));
}

TEST_F(Wave, SamplesOfEveryWidthHaveTheScaleOfSixteenBits) {
  // Eight-bit samples are unsigned around 128: (127 - 128) * 256 = -256 and (130 - 128) * 256 =
  // 512.
  const std::pair<uint16_t, Bytes> cases[] = {{8, Of(uint8_t{127}, uint8_t{130})},
                                              {16, Of(int16_t{-256}, int16_t{512})},
                                              {24, Of(uint8_t{0}, int16_t{-256}, uint8_t{0}, int16_t{512})},
                                              {32, Of(-256 * 65536, 512 * 65536)}};
  for (const auto& [bits, frame] : cases) {
    wave = MakeWave(WaveFormat::Pcm(8000, bits, 2), Of(frame, Bytes(frame.size(), std::byte{7})));
    wave.SetDataLength(1000);  // more than there is
    EXPECT_EQ(wave.GetSample(0), (Sample{-256, 512}));
    EXPECT_TRUE(wave.SetSample(1, {-256, 512}));
    EXPECT_EQ(Bytes(wave.GetSampleBuffer(), wave.GetSampleBuffer() + 2 * frame.size()), Of(frame, frame));
    EXPECT_FALSE(wave.SetSample(2, {}));
    EXPECT_EQ(wave.GetSample(2), Sample());
  }
  // Scaling from 32 bits cuts toward zero: -65537 / 65536 gives -1, where an arithmetic shift
  // would give -2. A mono sample fills both channels.
  EXPECT_EQ(MakeWave(WaveFormat::Pcm(8000, 32, 1), Of(-65537)).GetSample(0), (Sample{-1, -1}));
}

TEST_F(Wave, ConversionInterpolatesAndHoldsTheLastFrame) {
  wave = MakeWave(WaveFormat::Pcm(22050, 16, 1), Of(std::array<int16_t, 4>{0, 400, -400, 800}));
  Watcher watcher;
  // New frames fall on half positions of the source: 1.5 lies between 400 and -400 and gives 0,
  // while 3.5 has no frame after it and repeats 800.
  const auto doubled = wave.ConvertToPreset(0x800, &watcher);
  EXPECT_THAT(FirstChannel(*doubled), ElementsAre(0, 200, 400, 0, -400, 200, 800, 800));
  EXPECT_EQ(doubled->GetSample(1), (Sample{200, 200}));
  EXPECT_THAT(watcher.values, ElementsAre(10, 30, 50, 100, 100));
  EXPECT_THAT(FirstChannel(*wave.ConvertToPreset(0x4)), ElementsAre(0, -400));
  // Frames begin at the quarters 0, 5, 11, 16, 22 and 27 of the doubled sound.
  EXPECT_THAT(FirstChannel(*wave.ConvertToPreset(0x4000000)), ElementsAre(0, 250, 100, -400, 500, 800));
  EXPECT_FALSE(wave.ConvertFormat(WaveFormat::Pcm(0, 16, 1)));
  EXPECT_FALSE(wave.ConvertFormat(WaveFormat::Pcm(8000, 16, 0)));

  // The wave is its own source here. Two of its four frames lie from frame 2 on; once they are the
  // whole wave, the same call finds none.
  EXPECT_EQ(wave.CopyFrameRange(wave, 2, 9), 2u);
  EXPECT_THAT(FirstChannel(wave), ElementsAre(-400, 800));
  EXPECT_EQ(wave.CopyFrameRange(wave, 2, 9), 0u);
}

TEST_F(Wave, SamplesInABlockAreLentToOneCallerAtATime) {
  CQVWave stored(EWaveStorage::Block);
  ASSERT_TRUE(stored.CopyAllFrames(MakeWave(WaveFormat::Pcm(8000, 8, 1), Bytes(1 << 20, std::byte{5}))));
  const std::byte* samples = stored.GetSampleBuffer();
  EXPECT_EQ(samples[99999], std::byte{5});
  // The buffer is still lent out, so a second request gets null until the release below.
  EXPECT_EQ(stored.GetSampleBuffer(), nullptr);
  stored.ReleaseSampleBuffer(samples);
  EXPECT_EQ(stored.GetSampleBuffer(), samples);
}

}  // namespace
}  // namespace QV::Testing
