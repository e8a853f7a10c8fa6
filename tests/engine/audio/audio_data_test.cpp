/*
 * Checks how a clip keeps its sound as samples or as an embedded stream, how it changes between
 * the two when saved and loaded, and how whole files are converted. Sounds go in through MakeClip
 * or, as a finished stream, through FileWithEmbedded. SaveAndLoad takes them through the stored
 * form, and SamplesOf and EmbeddedOf read the result. AAC loses detail but the encoder's output is
 * repeatable, so decoded samples are judged by their closeness in ExpectSound, while streams are
 * compared byte by byte.
 */
#include "engine/audio/audio_data.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "base/files.h"
#include "engine/audio/aac/aac_converter.h"
#include "engine/audio/audio_classes.h"
#include "engine/audio/wave.h"
#include "tests/engine/core/copies.h"
#include "tests/engine/geometry/stored_level.h"
#include "tests/libs/aacenc/signals.h"
#include "tests/libs/blockstore/temporary_folder.h"

namespace QV::Testing {
namespace {

using Sonvex::Sound;

// Two version numbers take 8 bytes, the wave format 16, two flags 2 and the byte count 4. An
// embedded clip stores its embed format in 4 more.
constexpr size_t LEVEL_SIZE = 30;

// With something in the bits below the upper 16.
Bytes ToBytes(const Sound& sound, int bits) {
  ByteWriter writer;
  for (const int16_t sample : sound) {
    // Samples of 8 bits are unsigned, so 0 becomes 128. Wider ones are little-endian, which puts
    // the filler bytes before the sample: none for 16 bits, two for 32.
    if (bits == 8) writer << static_cast<uint8_t>((sample + 32768) >> 8);
    else writer << Bytes(bits / 8 - 2, std::byte{0x55}) << sample;
  }
  return writer.bytes;
}

CPointer<CAudioData> MakeClip(const WaveFormat& format, const Bytes& samples,
                              EAudioEmbedFormat embed = AEF_ACC) {
  const auto clip = MakeObject<CAudioData>();
  clip->Format = format;
  clip->EnableEmbed = true;
  clip->EmbedFormat = embed;
  EXPECT_EQ(clip->SetPcmData(samples), QV_S_OK);
  return clip;
}

// Copies the bytes, because callers often pass a clip that is gone at the end of their statement.
Bytes SamplesOf(CAudioData& clip) {
  std::span<const std::byte> bytes;
  EXPECT_EQ(clip.GetPcmData(bytes), QV_S_OK);
  return {bytes.begin(), bytes.end()};
}

Bytes EmbeddedOf(const CAudioData& clip) {
  return {clip.GetEmbeddedData().begin(), clip.GetEmbeddedData().end()};
}

// The stored format of 1 Hz and 8 bits fits none of the images. A test that finds the right Format
// after loading thus knows that it came from the stream. The last flag is read as Static.
Bytes FileWithEmbedded(const Bytes& image, EAudioEmbedFormat format = AEF_ACC) {
  return FileWithLevel<CAudioData>(LEVEL_SIZE, ByteWriter()
                                                   << 2 << 2 << WaveFormat::Pcm(1, 8, 1) << true << format
                                                   << static_cast<uint32_t>(image.size()) << image << true);
}

// The decoded channel is the sound at its level, no shift fits it better, and only the frame is filled up.
void ExpectSound(const Sound& sound, std::span<const std::byte> pcm, size_t channel, size_t channels) {
  std::vector<float> decoded;
  // Reads 16-bit samples of interleaved channels: channel 1 of 2 begins at byte 2 and goes on in
  // steps of 4.
  for (size_t i = 2 * channel; i < pcm.size(); i += 2 * channels) decoded.push_back(ReadSample(&pcm[i], 2));
  // A frame has 1024 samples, so 5000 come back as 5120. A failure here leaves this function only,
  // and the calling test goes on.
  ASSERT_EQ(decoded.size(), (sound.size() + 1023) / 1024 * 1024);
  const double quality = Sonvex::SignalToNoise(sound, decoded, 0);
  EXPECT_GT(quality, 12);
  // A decoder delay that is off by a single sample in either direction would make one of these
  // shifted comparisons the better one.
  EXPECT_GT(quality, Sonvex::SignalToNoise(sound, decoded, 1));
  EXPECT_GT(quality, Sonvex::SignalToNoise(std::span(sound).subspan(1), decoded, 0));
  double before = 0, after = 0;
  for (const double sample : sound) before += sample * sample;
  for (const double sample : decoded) after += sample * sample;
  // Half a decibel allows the energy to differ by about 12 percent.
  EXPECT_NEAR(10 * std::log10(after / before), 0, 0.5);
}

class AudioData : public testing::Test {
 protected:
  AudioData() { RegisterAudioClasses(); }

  // Encodes with the default options. The result serves as the expected stream wherever a clip
  // encodes this sound itself.
  Bytes MakeStream(const Sound& sound) const {
    Bytes stream;
    EXPECT_EQ(EncodeAac(WaveFormat::Pcm(44100, 16, 1), ToBytes(sound, 16), {}, stream), QV_S_OK);
    return stream;
  }

  const Sound music = Sonvex::MakeMusic(5000, 44100, 1);
};

TEST_F(AudioData, SpeechAndMusicComeBackAlignedAndAtTheirLevel) {
  int turn = 0;
  for (const int rate : {8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000, 64000, 88200, 96000}) {
    std::array sounds{Sonvex::MakeSpeech(6001, rate), Sonvex::MakeMusic(6001, rate, 2)};
    for (const uint16_t bits : {8, 16, 24, 32}) {
      // This is the parity of the rate's index plus that of the bit depth's, so each depth meets
      // both mono and stereo as the rates go by. With turn % 2 alone, 8 and 24 bits would stay
      // mono.
      const auto channels = static_cast<uint16_t>(1 + (turn + turn / 4) % 2);
      // Every third turn swaps speech and music, so that mono clips aren't made of the same kind
      // of sound throughout.
      if (++turn % 3 == 0) std::swap(sounds[0], sounds[1]);
      SCOPED_TRACE(testing::Message() << rate << " Hz, " << bits << " bits, " << channels);
      const Bytes samples = ToBytes(Sonvex::Interleave(std::span(sounds).first(channels)), bits);
      const auto loaded = SaveAndLoad<CAudioData>(MakeClip(WaveFormat::Pcm(rate, bits, channels), samples));
      ASSERT_TRUE(loaded && loaded->EnableEmbed);
      // Whatever depth went in, a decoded clip has 16 bits.
      EXPECT_EQ(loaded->Format, WaveFormat::Pcm(rate, 16, channels));
      for (size_t i = 0; i < channels; ++i) ExpectSound(sounds[i], SamplesOf(*loaded), i, channels);
    }
  }
}

// AAC puts the centre channel first, where wave files begin with left and right, so channels have
// to be reordered both ways. Every channel has a tone of its own frequency, and a mix-up fails in
// ExpectSound.
TEST_F(AudioData, MoreChannelsKeepTheirOrder) {
  std::vector<Sound> tones;
  for (uint16_t channels = 1; channels <= 6; ++channels) {
    SCOPED_TRACE(channels);
    tones.push_back(Sonvex::MakeTone(4000, 9000, 0.011 * channels));
    const auto loaded = SaveAndLoad<CAudioData>(
        MakeClip(WaveFormat::Pcm(16000, 16, channels), ToBytes(Sonvex::Interleave(tones), 16)));
    ASSERT_TRUE(loaded && loaded->EnableEmbed);
    for (size_t i = 0; i < channels; ++i) ExpectSound(tones[i], SamplesOf(*loaded), i, channels);
  }
}

TEST_F(AudioData, WhatCannotBeEncodedIsStoredAsSamples) {
  const Bytes samples = ToBytes(music, 16);
  // The first four have a rate or channel count that isn't encoded. Next come float samples (tag
  // 3) and 24 bits in a block of four bytes, where one channel fills three. The last two are
  // encodable but ask for another embed format.
  const std::pair<WaveFormat, EAudioEmbedFormat> cases[] = {
      {WaveFormat::Pcm(44000, 16, 1), AEF_ACC},     {WaveFormat::Pcm(192000, 16, 2), AEF_ACC},
      {WaveFormat::Pcm(44100, 16, 8), AEF_ACC},     {WaveFormat::Pcm(44100, 16, 0), AEF_ACC},
      {{3, 1, 44100, 176400, 4, 32}, AEF_ACC},      {{1, 1, 44100, 176400, 4, 24}, AEF_ACC},
      {WaveFormat::Pcm(44100, 16, 1), AEF_WAV_PCM}, {WaveFormat::Pcm(44100, 16, 1), AEF_UNKNOWN}};
  for (const auto& [format, embed] : cases) {
    const auto loaded = SaveAndLoad<CAudioData>(MakeClip(format, samples, embed));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->Format, format);
    EXPECT_EQ(SamplesOf(*loaded), samples);
  }
}

TEST_F(AudioData, ALoadedClipIsWrittenBackUntilItsSamplesChange) {
  Bytes stream;
  // The bit rate and the header differ from those of MakeStream, so a stream that was encoded anew
  // instead of written back would be noticed.
  ASSERT_EQ(EncodeAac(WaveFormat::Pcm(44100, 16, 1), ToBytes(music, 16),
                      {.BitRate = 50000, .Header = EAacHeader::Adts}, stream),
            QV_S_OK);
  stream = ((ByteWriter() << stream).Text("TAG") << Bytes(125)).bytes;  // as other programs end it
  const auto clip = LoadRoot<CAudioData>(FileWithEmbedded(stream));
  ASSERT_TRUE(clip);
  EXPECT_TRUE(clip->Static && !clip->Modified);
  EXPECT_FLOAT_EQ(clip->GetClipDuration(), 5120 / 44.1f);
  EXPECT_EQ(EmbeddedOf(*SaveAndLoad<CAudioData>(clip)), stream);

  CPointer<CBase> copy;
  ASSERT_EQ(clip->CreateCopy(copy), QV_S_OK);
  // New samples drop the embedded stream. The copy made before keeps its own.
  ASSERT_EQ(clip->SetPcmData(ToBytes(music, 16)), QV_S_OK);
  EXPECT_TRUE(clip->Modified && clip->GetEmbeddedData().empty());
  // GetSaveSize has to encode to know the size, so the stream is there afterwards. The 4 bytes are
  // the embed format, which a plain clip doesn't store.
  EXPECT_EQ(clip->GetSaveSize(), MakeObject<CAudioData>()->GetSaveSize() + 4 + MakeStream(music).size());
  EXPECT_EQ(EmbeddedOf(*clip), MakeStream(music));
  EXPECT_EQ(EmbeddedOf(static_cast<CAudioData&>(*copy)), stream);
}

TEST_F(AudioData, OldLayoutsHaveSamplesOnly) {
  for (const int minor : {0, 1}) {
    // At 4 Hz and 4 bytes a frame, 27 bytes hold 6 whole frames, which last 1500 ms. The 3 bytes
    // left over don't count.
    ByteWriter level = ByteWriter() << 2 << minor << WaveFormat::Pcm(4, 16, 2) << 27 << Bytes(27);
    const auto clip = LoadLevel<CAudioData>(LEVEL_SIZE, minor ? level << true : level);
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->Static, minor == 1);
    EXPECT_EQ(clip->GetClipDuration(), 1500);
    // A zero in any of these fields must give a duration of 0 and no division by zero.
    for (const WaveFormat& format :
         {WaveFormat::Pcm(0, 16, 2), WaveFormat::Pcm(4, 0, 2), WaveFormat::Pcm(4, 16, 0)}) {
      clip->Format = format;
      EXPECT_EQ(clip->GetClipDuration(), 0);
    }
  }
}

TEST_F(AudioData, AnEmbeddedWaveFileIsKeptAndOnlyUnpackedToSaveItsSound) {
  ByteWriter wave;
  (wave.Text("RIFF") << 40).Text("WAVEfmt ") << 16 << WaveFormat::Pcm(96000, 16, 1);
  wave.Text("data") << 4 << 0x01020304;
  const auto clip = SaveAndLoad<CAudioData>(LoadRoot<CAudioData>(FileWithEmbedded(wave.bytes, AEF_WAV_PCM)));
  ASSERT_TRUE(clip);
  EXPECT_EQ(EmbeddedOf(*clip), wave.bytes);
  // An embedded wave file isn't unpacked for playing: the call succeeds with no samples.
  EXPECT_TRUE(SamplesOf(*clip).empty());
  // Without embedding, the samples themselves must be stored, so saving unpacks the wave file.
  // Bytes of an unknown format can't be unpacked, and PrepareSave fails for them.
  clip->EnableEmbed = false;
  EXPECT_EQ(SamplesOf(*SaveAndLoad<CAudioData>(clip)), (ByteWriter() << 0x01020304).bytes);

  const auto unknown = LoadRoot<CAudioData>(FileWithEmbedded(Bytes(9), AEF_UNKNOWN));
  unknown->EnableEmbed = false;
  EXPECT_EQ(unknown->PrepareSave(nullptr), QV_E_UNSUPPORTED);
}

TEST_F(AudioData, KeepsItsSoundWhenItsEmbedFormatChanges) {
  const Bytes pcm = ToBytes(music, 16);
  // The size after RIFF stays 0, so reading must not rely on it.
  ByteWriter wave;
  (wave.Text("RIFF") << 0).Text("WAVEfmt ") << 16 << WaveFormat::Pcm(44100, 16, 1);
  wave.Text("data") << static_cast<uint32_t>(pcm.size()) << pcm;
  const auto stored = MakeObject<CAudioData>();
  stored->EnableEmbed = true;
  ASSERT_EQ(stored->StoreEmbeddedData(MakeStream(music)), QV_S_OK);
  // The three cases are a wave file to be stored as AAC, an AAC stream to be stored as samples,
  // and a stream handed over by StoreEmbeddedData. Only results in AAC have embedded data, and
  // encoding the wave file gives the very stream that MakeStream does.
  for (const auto& [clip, format] :
       {std::pair(LoadRoot<CAudioData>(FileWithEmbedded(wave.bytes, AEF_WAV_PCM)), AEF_ACC),
        {LoadRoot<CAudioData>(FileWithEmbedded(MakeStream(music))), AEF_WAV_PCM},
        {stored, AEF_ACC}}) {
    clip->EmbedFormat = format;
    const auto loaded = SaveAndLoad(clip.Get());
    ASSERT_TRUE(loaded) << format;
    ExpectSound(music, SamplesOf(*loaded), 0, 1);
    EXPECT_EQ(EmbeddedOf(*loaded), format == AEF_ACC ? MakeStream(music) : Bytes());
  }
  // Setting no samples is reported as QV_S_FALSE. StoreEmbeddedData takes bytes without checking
  // them, so 50 zeros are refused only when the clip is saved, and nothing is written.
  ASSERT_EQ(stored->SetPcmData({}), QV_S_FALSE);
  ASSERT_EQ(stored->StoreEmbeddedData(Bytes(50)), QV_S_OK);
  EXPECT_TRUE(SaveRoot(stored).empty());
}

TEST_F(AudioData, AStreamThatDoesNotOpenFailsTheLoad) {
  const Bytes stream = MakeStream(music);
  // Nine bytes end inside the header. A stream cut after its header does open, as the case of 40
  // bytes further down shows. No bytes at all are accepted too.
  for (const Bytes& damaged : {Bytes(50), Bytes(stream.begin(), stream.begin() + 9)}) {
    CStream content;
    EXPECT_EQ(Load(content, FileWithEmbedded(damaged)), QV_E_INVALIDARG);
  }
  EXPECT_TRUE(LoadRoot<CAudioData>(FileWithEmbedded({})));
}

TEST_F(AudioData, MpegSoundOfAnotherLayerIsNoAac) {
  const Bytes samples = ToBytes(music, 16);
  // MPEG audio and AAC with an ADTS header begin with the same twelve set bits. The two layer bits
  // tell them apart: they are zero in ADTS and not zero in any of these four.
  for (const uint8_t layer : {0xFB, 0xFD, 0xFF, 0xF2}) {
    SCOPED_TRACE(int{layer});
    const Bytes stream =
        Pack(std::to_array<uint8_t>({0xFF, layer, 0x90, 0x64}), Bytes(2000, std::byte{0x55}));
    CStream content;
    EXPECT_EQ(Load(content, FileWithEmbedded(stream)), QV_E_INVALIDARG);
    const auto clip = MakeClip(WaveFormat::Pcm(44100, 16, 1), samples);
    // A failed decode must leave the clip's earlier samples as they were.
    EXPECT_EQ(clip->SetEmbedFormatAndDecode(stream, AEF_ACC), QV_E_INVALIDARG);
    EXPECT_EQ(SamplesOf(*clip), samples);
    // As unknown data the same bytes are stored and written back unchanged.
    clip->EmbedFormat = AEF_UNKNOWN;
    ASSERT_EQ(clip->StoreEmbeddedData(stream), QV_S_OK);
    EXPECT_EQ(EmbeddedOf(*SaveAndLoad<CAudioData>(clip)), stream);
  }
}

// Silence takes a few bytes a frame, so that a small file holds more of it than a load decodes.
class AudioBeyondTheAllowance : public AudioData {
 protected:
  AudioBeyondTheAllowance() {
    // The stream of one sample is that of no samples plus one frame, so cutting off the common
    // beginning leaves a silent frame to repeat. 40000 of them decode to about 41 million samples,
    // or 82 MB.
    const Bytes longer = MakeStream(Sound(1)), frame(longer.begin() + std::ssize(silence), longer.end());
    for (int i = 0; i < 40000; ++i) silence.insert(silence.end(), frame.begin(), frame.end());
  }

  // Puts the silence before the given streams, so that the allowance for decoding is used up when
  // the load gets to them.
  Result LoadBehindSilence(const std::vector<Bytes>& streams) {
    ByteWriter objects;
    const auto add = [&objects](const Bytes& stream) {
      const Bytes levels = Pack(2, 1, Bytes(24), 2, 2, WaveFormat(), true, AEF_ACC,
                                static_cast<uint32_t>(stream.size()), stream, false);
      // The number of bytes written so far serves as identifier. It grows with each record, so no
      // two are alike.
      objects.Name("_Root") << MakeRecord("CAudioData", objects.bytes.size(), levels);
    };
    add(silence);
    for (const Bytes& stream : streams) add(stream);
    return Load(content, MakeFile({}, {}, {}, objects.bytes));
  }
  // Root 0 is the silence, so the given streams begin at root 1.
  CAudioData& Clip(uint32_t index) { return static_cast<CAudioData&>(*content.GetRoot(1 + index)); }

  Bytes silence = MakeStream({});
  CStream content;
};

TEST_F(AudioBeyondTheAllowance, ClipsAreDecodedOnFirstUse) {
  EXPECT_EQ(LoadBehindSilence({Bytes(50)}), QV_E_INVALIDARG);  // a header is still checked
  const Bytes sound = MakeStream(music);
  ASSERT_EQ(LoadBehindSilence({sound}), QV_S_OK);
  // Sizes show that neither clip has been decoded: the five frames of music alone would take 10240
  // bytes.
  EXPECT_LT(content.GetRoot(0)->GetObjectSize(), 2 * silence.size());
  CAudioData& clip = Clip(0);
  EXPECT_LT(clip.GetObjectSize(), 10000u);
  const auto plain = CopyOf(clip);
  // The copy has not been decoded either. Saving it as samples must still work, although
  // EmbedFormat no longer says what its bytes are.
  plain->EnableEmbed = false;
  plain->EmbedFormat = AEF_UNKNOWN;
  EXPECT_EQ(plain->PrepareSave(nullptr), QV_S_OK);
  EXPECT_EQ(clip.Format, WaveFormat::Pcm(44100, 16, 1));
  EXPECT_FLOAT_EQ(clip.GetClipDuration(), 5120 / 44.1f);
  EXPECT_EQ(SamplesOf(clip), SamplesOf(*LoadRoot<CAudioData>(FileWithEmbedded(sound))));
  EXPECT_EQ(EmbeddedOf(clip), sound);
  // Decoding on first use is no change to the clip, so its stream can still be written back.
  EXPECT_FALSE(clip.Modified);
}

TEST_F(AudioBeyondTheAllowance, ASoundEndsBeforeTheFrameThatIsRefusedAsItDoesInTheLoad) {
  const Bytes sound = MakeStream(music), samples = SamplesOf(*LoadRoot<CAudioData>(FileWithEmbedded(sound)));
  // With a value of 8192, which is one more than a frame can hold.
  const Bytes frame =
      Pack(std::to_array<uint8_t>({0, 0xC8, 0, 0xAC, 0x20, 0x43, 0xFE, 0, 7, 0xFC, 0, 0, 0xE0}));
  const auto with = [&sound](const Bytes& end) { return (ByteWriter() << sound << end).bytes; };
  // The number is how many frames are heard. Decoding stops at the first frame it refuses and
  // doesn't pick up again, so the sound after the bad frame is lost. Without its last byte the
  // fifth frame is incomplete, and 40 bytes hold the header but no sound.
  const std::pair<Bytes, size_t> cases[] = {{with((ByteWriter() << frame << sound).bytes), 5},
                                            {with(ByteWriter().Text("TAG by another program").bytes), 5},
                                            {with(Bytes(9, std::byte{0xFF})), 5},
                                            {{sound.begin(), sound.end() - 1}, 4},
                                            {{sound.begin(), sound.begin() + 40}, 0}};
  std::vector<Bytes> streams;
  for (const auto& [stream, frames] : cases) streams.push_back(stream);
  ASSERT_EQ(LoadBehindSilence(streams), QV_S_OK);
  for (uint32_t i = 0; i < std::size(cases); ++i) {
    SCOPED_TRACE(i);
    const auto& [stream, frames] = cases[i];
    const auto loaded = LoadRoot<CAudioData>(FileWithEmbedded(stream));
    ASSERT_TRUE(loaded);
    // The first clip was decoded during its load, the second is decoded here on first use. Both
    // must end at the same frame.
    for (CAudioData* clip : {loaded.Get(), &Clip(i)}) {
      // Five frames are 10240 bytes, so each takes 2048. The stream is kept whole, with the part
      // that wasn't decoded.
      EXPECT_EQ(SamplesOf(*clip), Bytes(samples.begin(), samples.begin() + std::ssize(samples) / 5 * frames));
      EXPECT_EQ(clip->Format, WaveFormat::Pcm(44100, 16, 1));
      EXPECT_EQ(EmbeddedOf(*SaveAndLoad(clip)), stream);
    }
  }
}

// In a process of its own, where an empty file stands in the library's way.
TEST_F(AudioData, WithoutADecoderTheClipKeepsItsBytes) {
  // Loading and saving work without the library; asking for samples fails and gives none.
  const auto keepsItsBytes = [&] {
    const auto clip = LoadRoot<CAudioData>(FileWithEmbedded(MakeStream(music)));
    std::span<const std::byte> samples;
    return clip && clip->GetPcmData(samples) == QV_E_NOTSUPPORTED && samples.empty() &&
           EmbeddedOf(*SaveAndLoad<CAudioData>(clip)) == MakeStream(music);
  };
  std::optional<TemporaryFolder> folder(std::in_place);
  std::filesystem::create_directory(folder->Store());
  for (int version = 58; version < 70; ++version)
    std::ofstream(folder->Store() / ("libavcodec.so." + std::to_string(version)));
  const char* searched = getenv("LD_LIBRARY_PATH");
  const std::string before = searched ? searched : "";
  // The dynamic loader reads this variable when a process starts, so it has to be set before the
  // child is started.
  setenv("LD_LIBRARY_PATH", (folder->Store().string() + ":" + before).c_str(), true);
  // In this style the child is a fresh run of the program. A forked one would inherit a library
  // that is already loaded.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // Exit code 1 means that keepsItsBytes returned true, and the pattern demands an empty error
  // output. _exit runs no destructors, so the child removes its own folder first.
  EXPECT_EXIT((folder.reset(), _exit(keepsItsBytes())), testing::ExitedWithCode(1), "^$");
  setenv("LD_LIBRARY_PATH", before.c_str(), true);
}

TEST_F(AudioData, TheConverterTurnsFilesIntoEachOther) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder.Store());
  const std::u16string wav = folder.StoreName() + u"a.wav", aac = folder.StoreName() + u"a.aac";
  ByteWriter file;
  (file.Text("RIFF") << 0).Text("WAVEfmt ") << 16 << WaveFormat::Pcm(44100, 24, 1);
  // 15000 is 5000 samples of 3 bytes. The LIST chunk behind them must not be taken for sound.
  file.Text("data") << 15000 << ToBytes(music, 24);
  (file.Text("LIST") << 4).Text("INFO");

  AacConverter converter;
  // Gives an empty text on success, so that a call which should have failed shows up as a wrong
  // message.
  const auto failure = [&](bool done) { return done ? "" : converter.GetMessage(); };
  EXPECT_EQ(failure(converter.SetEncodeSource(wav)), "Failed to open .wav file");
  EXPECT_EQ(failure(converter.EncodeFile(aac, 128000)), "no source file");
  ASSERT_EQ(WriteWholeFile(wav, file.bytes), QV_S_OK);
  ASSERT_TRUE(converter.SetEncodeSource(wav));
  EXPECT_EQ(failure(converter.EncodeFile(u"", 128000)), "no target file");
  EXPECT_EQ(failure(converter.EncodeFile(aac, 0)), "failed to initialize AAC encoder");
  // The .aac file doesn't exist yet, so nothing can be created below its name.
  EXPECT_EQ(failure(converter.EncodeFile(aac + u"/b", 128000)), "failed to open target file");
  ASSERT_TRUE(converter.EncodeFile(aac, 128000));
  Bytes stream;
  ASSERT_EQ(ReadWholeFile(aac, stream), QV_S_OK);
  // The input has 24 bits with filler in the lowest byte, yet the stream is the one made from 16
  // bits: only the upper 16 are encoded.
  EXPECT_EQ(stream, MakeStream(music));

  ASSERT_TRUE(converter.SetDecodeSource(aac) && converter.DecodeFile(wav));
  CQVWave wave;
  ASSERT_EQ(wave.ReadWaveFile(wav), EWaveRead::Ok);
  ExpectSound(music, {wave.GetSampleBuffer(), wave.GetDataLength()}, 0, 1);

  // DecodeFile opens its source anew on each call, so the steps below replace or delete the file
  // without setting it again. Cutting 20 bytes costs the last frame and leaves 4 * 1024 samples.
  ASSERT_EQ(WriteWholeFile(aac, std::span(stream).first(stream.size() - 20)), QV_S_OK);
  EXPECT_TRUE(converter.DecodeFile(wav));
  ASSERT_EQ(wave.ReadWaveFile(wav), EWaveRead::Ok);
  EXPECT_EQ(wave.GetFrameCount(), 4096u);
  ASSERT_EQ(WriteWholeFile(aac, file.bytes), QV_S_OK);
  EXPECT_EQ(failure(converter.DecodeFile(wav)), "Invalid AAC data");
  DeleteFileByPath(aac);
  EXPECT_EQ(failure(converter.DecodeFile(wav)), "Failed to open .aac file");
}

}  // namespace
}  // namespace QV::Testing
