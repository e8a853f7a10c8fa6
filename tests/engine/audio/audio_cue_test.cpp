/*
 * Checks how cues and tracks compose timing and volume, how a track holds its cues, and how
 * records of different minor versions are read. A cue points to its track through MasterCue, and
 * timing is composed from the top track down to the cue. The record helpers write raw bytes, so
 * the order and width of what is streamed is the stored layout: an int takes four bytes, a
 * uint64_t identifier eight.
 */
#include "engine/audio/audio_cue.h"

#include <gmock/gmock.h>

#include "engine/audio/audio_classes.h"
#include "engine/audio/audio_instance.h"
#include "engine/audio/audio_source.h"
#include "engine/audio/audio_track.h"
#include "engine/audio/voice_filter_data.h"
#include "tests/engine/scene/linked_level.h"

namespace QV::Testing {
namespace {

using testing::ElementsAre;
using testing::FloatEq;

const ByteWriter TamorLevel = ByteWriter() << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0};
// The 44 zero bytes are the eleven values of minor 3, which EveryLayoutOfACueIsRead writes out one
// by one.
const ByteWriter CueLevels = ByteWriter() << TamorLevel.bytes << 2 << 3 << Bytes(44);

Bytes CueRecord(uint64_t identifier, uint64_t clip = 0) {
  return MakeRecord("CAudioCue", identifier, (ByteWriter() << CueLevels.bytes << 2 << 2 << clip).bytes);
}

// Lists two identifiers. Tests that need a single child pass 0 for the other.
Bytes TrackRecord(uint64_t identifier, uint64_t first, uint64_t second) {
  return MakeRecord("CAudioTrack", identifier,
                    (ByteWriter() << CueLevels.bytes << 2 << 1 << 2 << first << second << 1).bytes);
}

Bytes FileOf(const ByteWriter& records) {
  return MakeFile({}, {}, {}, (ByteWriter().Name("_Root") << records.bytes).bytes);
}

// Plays a clip of one second.
CPointer<CAudioCue> MakeCue(Time start) {
  const auto cue = MakeObject<CAudioCue>();
  cue->StartTime = start;
  cue->AudioData = MakeObject<CAudioData>();
  EXPECT_EQ(cue->AudioData->SetPcmData(Bytes(44100)), QV_S_OK);
  return cue;
}

// The three objects are made anew for each test, before the constructor body registers the
// classes. They start unlinked, and a test joins them itself.
class AudioCues : public testing::Test {
 protected:
  AudioCues() { RegisterAudioClasses(); }

  const CPointer<CAudioTrack> outer = MakeObject<CAudioTrack>(), inner = MakeObject<CAudioTrack>();
  const CPointer<CAudioCue> cue = MakeCue(300);
};

// Times are divided by the product of speed and pitch from the top down to their cue, and halves
// are rounded away from zero. A master's delay moves the start of its cues and is also carried
// into their delay. Volumes and loops multiply, priorities add up.
TEST_F(AudioCues, TimingIsComposedDownTheMasters) {
  outer->StartTime = 100, outer->Delay = 1001, outer->Padding = 40, outer->Speed = 2, outer->Volume = 0.5f;
  outer->Priority = 1, outer->Loop = 2;
  inner->StartTime = 400, inner->Delay = 99, inner->Pitch = 2, inner->EndTime = 80, inner->Loop = 3;
  cue->Speed = 0.5f, cue->BeginTime = 10, cue->IntroTime = 21, cue->FadeTime = -21, cue->Padding = 15;
  cue->Volume = 0.5f, cue->Priority = 2;
  ASSERT_EQ(outer->AddCue(inner, false), QV_S_OK);
  ASSERT_EQ(inner->AddCue(cue, false), QV_S_OK);

  EXPECT_EQ(outer->ComposeTiming().Delay, 501);
  // The inner track: start 100 + 400 / 2 + 501, delay (501 + 99) / 4, padding 20 / 4, end 80 / 4.
  const CAudioTiming t = cue->ComposeTiming();
  // The rate at the cue is 4 * 0.5 = 2. Start is 801 + 300 / 4 + 150, delay 150 / 2, padding (5 +
  // 15) / 2, begin 10 / 2 and end 20 / 2. Intro and fade are 21 / 2 = 10.5, rounded to 11 and -11.
  EXPECT_THAT((std::array{t.Start, t.Delay, t.Padding, t.Begin, t.End, t.Intro, t.Fade, t.Loop}),
              ElementsAre(801 + 75 + 150, 75, 10, 5, 10, 11, -11, 6));
  EXPECT_THAT((std::array{t.Speed, t.Pitch, t.Volume, t.Priority}), ElementsAre(1, 2, 0.25f, 3));
  // Outer's own values are left out here: the rate of inner is 2, so its delay of 99 becomes 50
  // and the cue's start of 300 becomes 150.
  EXPECT_EQ(cue->ComposeTimingUntil(outer).Start, 400 + 150 + 50);
  EXPECT_EQ(cue->ComposeTimingUntil(outer).Loop, 3);

  // The cue's own speed counts twice, in the composed rate of 2 and once more as 0.5. To 1000 / 1
  // come padding 10 and delay 75, less end 10; BeginTime takes nothing off.
  EXPECT_FLOAT_EQ(cue->GetDuration(), 1000 / (2 * 0.5f) + 10 + 75 - 10);
  EXPECT_FLOAT_EQ(cue->GetOwnDuration(), 1000 / 0.25f + 30);
  // A track lasts until its last cue ends, here 300 + 4030, divided by its own rate of 2.
  // GetDuration divides by the composed rate of 4 as well. Inner's Delay and EndTime don't count.
  EXPECT_FLOAT_EQ(inner->GetOwnDuration(), (4030 + 300) / 2.0f);
  EXPECT_FLOAT_EQ(inner->GetDuration(), (4030 + 300) / 8.0f);
  EXPECT_FLOAT_EQ(outer->GetOwnDuration(), (40 + 2165 + 400) / 2.0f);
  ASSERT_EQ(outer->RemoveCue(inner), QV_S_OK);
  EXPECT_FLOAT_EQ(outer->GetOwnDuration(), 20);

  // With a rate of zero the duration is 0, and the cue's start stops at the largest value instead
  // of overflowing.
  inner->Pitch = 0;
  EXPECT_EQ(inner->GetDuration(), 0);
  EXPECT_EQ(cue->ComposeTiming().Start, INT32_MAX);
}

TEST_F(AudioCues, EnvelopesMultiplyOnTheTopTimeline) {
  ASSERT_EQ(outer->AddCue(cue, false), QV_S_OK);
  outer->VolumeTimes.assign({0, 1000});
  outer->VolumeDatas.assign({1, 0.5f});
  cue->Speed = 2, cue->Delay = 200;
  cue->VolumeTimes.assign({200, 1200, 2200, 9999});  // the last has no value
  cue->VolumeDatas.assign({0.8f, 4, 0.5f});
  std::vector<Time> times;
  std::vector<float> values;
  // A cue time t lands at 300 + (200 + t) / 2 on the top timeline, so 200, 1200 and 2200 become
  // 500, 1000 and 1500, merged with outer's 0 and 1000. Values between points are interpolated,
  // and beyond the ends the nearest one holds: 1 * 0.8, 0.75 * 0.8, 0.5 * 4 cut to 1, and 0.5 *
  // 0.5.
  cue->BuildVolumeEnvelope(times, values);
  EXPECT_THAT(times, ElementsAre(0, 500, 1000, 1500));
  EXPECT_THAT(values, ElementsAre(FloatEq(0.8f), FloatEq(0.6f), 1, 0.25f));

  CPointer<CBase> copy;
  ASSERT_EQ(cue->CreateCopy(copy), QV_S_OK);
  auto& other = static_cast<CAudioCue&>(*copy);
  // A copy shares the clip but has no envelope. AssignTo brings the envelope over and still sets
  // no master.
  EXPECT_TRUE(other.VolumeTimes.empty());
  EXPECT_EQ(other.AudioData, cue->AudioData);
  ReleaseList released;
  ASSERT_EQ(cue->AssignTo(&other, released), QV_S_OK);
  EXPECT_EQ(other.VolumeTimes, cue->VolumeTimes);
  EXPECT_FALSE(other.MasterCue);
}

// Cues are sorted by start time. One added at a start already taken goes before the older one or,
// with true, replaces it, which frees the replaced cue from its master.
TEST_F(AudioCues, ATrackKeepsItsCuesInOrderAndIsTheirMaster) {
  const auto early = MakeCue(100), late = MakeCue(900), twin = MakeCue(300), rival = MakeCue(900);
  for (const auto& added : {late, early, cue, twin}) ASSERT_EQ(outer->AddCue(added, false), QV_S_OK);
  ASSERT_EQ(outer->AddCue(rival, true), QV_S_OK);
  EXPECT_THAT(outer->GetCues(), ElementsAre(early.Get(), twin.Get(), cue.Get(), rival.Get()));
  EXPECT_FALSE(late->MasterCue);
  // A cue has one master at a time, so neither another track nor a source takes it. Removing a cue
  // that inner doesn't hold succeeds and leaves its master alone.
  EXPECT_EQ(inner->AddCue(cue, false), QV_E_BADFORMAT);
  EXPECT_EQ(MakeObject<CAudioSource>()->AddCue(cue), QV_E_BADFORMAT);
  EXPECT_EQ(outer->AddCue(nullptr, false), QV_E_INVALIDARG);
  EXPECT_EQ(inner->RemoveCue(cue), QV_S_OK);
  EXPECT_EQ(cue->MasterCue.Get(), outer.Get());

  CPointer<CBase> clone;
  PointerMap map;
  ASSERT_EQ(outer->CloneWithMap(clone, map), QV_S_OK);
  EXPECT_THAT(static_cast<CAudioTrack&>(*clone).GetCues(),
              ElementsAre(map[early], map[twin], map[cue], map[rival]));

  ReleaseList released;
  ASSERT_EQ(inner->AddCue(late, false), QV_S_OK);
  // Assigning a track to itself changes nothing. Assigning it to another moves its cues there and
  // frees those the target had, so inner ends up with outer's four and without late.
  ASSERT_EQ(outer->AssignTo(outer, released), QV_S_OK);
  ASSERT_EQ(outer->AssignTo(inner, released), QV_S_OK);
  EXPECT_TRUE(outer->GetCues().empty());
  EXPECT_EQ(inner->GetCues().size(), 4u);
  EXPECT_EQ(cue->MasterCue.Get(), inner.Get());
  EXPECT_FALSE(late->MasterCue);
  EXPECT_EQ(cue->AssignTo(inner, released), QV_E_BADFORMAT);

  // A track may not come to hold itself: outer holds inner, so inner can take neither outer nor
  // outer's cues.
  ASSERT_EQ(outer->AddCue(inner, false), QV_S_OK);
  EXPECT_EQ(inner->AddCue(outer, false), QV_E_INVALIDARG);
  EXPECT_EQ(outer->AssignTo(inner, released), QV_E_INVALIDARG);
}

TEST_F(AudioCues, EveryLayoutOfACueIsRead) {
  for (const int minor : {0, 1, 2, 3}) {
    ByteWriter level = ByteWriter() << 2 << minor;
    // Before minor 3 the times are floats, rounded on reading with halves away from zero: 0.5 to
    // 1, 2.4 to 2, -4.5 to -5.
    if (minor < 3) level << 0.5f << 2.4f << 3.0f << -4.5f << 5.0f;
    else level << 1 << 2 << 3 << -5 << 5;
    level << 0.25f << 1.5f << 2.0f;
    if (minor == 3) level << 7 << 8;
    else if (minor > 0) level << 6.5f << 8.0f;
    if (minor > 1) level << 9.0f;
    const auto track = LoadLevel<CAudioTrack>(52 + 16, level << 2 << 0 << 0);
    ASSERT_TRUE(track) << minor;
    EXPECT_THAT((std::array{track->StartTime, track->BeginTime, track->EndTime, track->FadeTime,
                            track->IntroTime, track->Delay, track->Padding}),
                ElementsAre(1, 2, 3, -5, 5, minor ? 7 : 0, minor ? 8 : 0));
    EXPECT_THAT((std::array{track->Volume, track->Pitch, track->Speed, track->Priority}),
                ElementsAre(0.25f, 1.5f, 2, minor > 1 ? 9 : 0));
    EXPECT_EQ(track->Loop, 1u);
  }
}

TEST_F(AudioCues, EveryLayoutOfAnInstanceIsRead) {
  for (const int minor : {0, 1, 2, 3, 4}) {
    ByteWriter level = ByteWriter() << 2 << minor;
    if (minor < 4) level << 0.5f << 2.0f << 3.0f << 4.0f << 5.4f;
    else level << 1 << 2 << 3 << 4 << 5;
    level << 0.25f << 1.5f << 2.0f << 77;
    // This is the upper half of identifier 77, which takes eight bytes from minor 2 on and four
    // before.
    if (minor > 1) level << 0;
    if (minor > 0) level << 6;
    if (minor == 3) level << 6.5f << 8.0f << 9;
    if (minor == 4) level << 7 << 8 << 9;
    const auto i = LoadLinkedLevel<CAudioInstance>(64, level, CueRecord(77));
    ASSERT_TRUE(i && i->PlayedObject) << minor;
    EXPECT_THAT((std::array{i->StartTime, i->BeginTime, i->EndTime, i->IntroTime, i->FadeTime, i->DelayTime,
                            i->PaddingTime}),
                ElementsAre(1, 2, 3, 4, 5, minor > 2 ? 7 : 0, minor > 2 ? 8 : 0));
    EXPECT_THAT((std::array{i->Volume, i->Pitch, i->Speed}), ElementsAre(0.25f, 1.5f, 2));
    EXPECT_THAT((std::array{i->VolumeChannel, i->LoopCount}), ElementsAre(minor ? 6 : 0, minor > 2 ? 9 : 0));
  }
}

TEST_F(AudioCues, EveryLayoutOfASourceIsReadAndItsListsMended) {
  // Two links have the wrong type: track 70 lists clip 72, and cue 71 names track 70 as its clip.
  // Loading drops such links and goes on.
  const Bytes records =
      (ByteWriter() << TrackRecord(70, 71, 72) << CueRecord(71, 70)
                    << MakeRecord("CAudioData", 72,
                                  (ByteWriter() << TamorLevel.bytes << 2 << 0 << Bytes(20)).bytes))
          .bytes;
  for (const int minor : {0, 1, 2, 3, 4}) {
    ByteWriter level = ByteWriter() << 2 << minor << 3 << uint64_t{72} << uint64_t{71} << uint64_t{70};
    level << 0.25f << 1.5f << 2.0f << 6;
    // BankTime gets one pair for each entry of this second list. The pairs stay at -1 until minor
    // 4, where the single stored pair fills the first and leaves the second.
    if (minor > 0) level << 2 << uint64_t{72} << uint64_t{71};
    if (minor > 1) level << uint8_t{2};
    if (minor > 2) level << 4;
    if (minor > 3) level << 1 << 10 << 20;
    const auto source = LoadLinkedLevel<CAudioSource>(41, level, records);
    ASSERT_TRUE(source) << minor;
    EXPECT_THAT((std::array{source->Volume, source->Pitch, source->Speed}), ElementsAre(0.25f, 1.5f, 2));
    EXPECT_THAT((std::array{source->VolumeChannel, source->MaxProcess}), ElementsAre(6, minor > 2 ? 4 : 1));
    EXPECT_EQ(source->Mute, minor > 1);
    std::vector<CAudioSource::TimePair> times(minor ? 2 : 0, {-1, -1});
    if (minor > 3) times[0] = {10, 20};
    EXPECT_EQ(source->BankTime, times);

    // A clip is no cue, and a track no clip. The cue that both hold has the track for its master.
    ASSERT_EQ(source->Cues.size(), 2u);
    EXPECT_FALSE(static_cast<CAudioCue&>(*source->Cues[0]).AudioData);
    EXPECT_EQ(source->Cues[0]->MasterCue.Get(), source->Cues[1].Get());
    EXPECT_EQ(static_cast<CAudioTrack&>(*source->Cues[1]).GetCues().size(), 1u);

    CPointer<CBase> copy;
    ASSERT_EQ(source->CreateCopy(copy), QV_S_OK);
    EXPECT_FALSE(copy->HasContent());
    EXPECT_TRUE(static_cast<CAudioSource&>(*copy).BankTime.empty());
  }
}

TEST_F(AudioCues, AVoiceFilterStoresEachSettingBeforeItsFlag) {
  // The 36 bytes are two version numbers, an eight-byte zero and four settings of four bytes, each
  // with a flag of one byte.
  const auto filter = LoadLevel<CQVVoiceFilterData>(
      36, ByteWriter() << 1 << 0 << uint64_t{0} << 1.5f << true << 2.5f << false << 3 << false << 4 << true);
  ASSERT_TRUE(filter);
  EXPECT_EQ(std::tie(filter->PitchScale, filter->HeadSize, filter->Robot, filter->Echo),
            std::tuple(1.5f, 2.5f, 3, 4));
  EXPECT_TRUE(filter->UsingPitch && !filter->UsingHeadSize && !filter->UsingRobot && filter->UsingEcho);
}

TEST_F(AudioCues, TracksWhoseDurationWouldNeverBeFoundAreRefused) {
  ByteWriter doubling;
  // Each track holds the next one twice, so a plain walk from the first would reach track 59 2^58
  // times.
  for (uint64_t i = 1; i < 60; ++i) doubling << TrackRecord(i, i + 1, i + 1);
  for (const ByteWriter& records : {ByteWriter() << TrackRecord(1, 1, 0),
                                    ByteWriter() << TrackRecord(1, 2, 0) << TrackRecord(2, 0, 1), doubling}) {
    CStream stream;
    EXPECT_EQ(Load(stream, FileOf(records)), QV_E_BADFORMAT);
  }

  ByteWriter deep;
  // Depth alone is no reason to refuse: 3999 tracks, one inside the other, must load and give a
  // duration without exhausting the stack.
  for (uint64_t i = 1; i < 4000; ++i) deep << TrackRecord(i, i + 1, 0);
  const auto track = LoadRoot<CAudioTrack>(FileOf(deep));
  ASSERT_TRUE(track);
  EXPECT_EQ(track->GetDuration(), 0);
}

}  // namespace
}  // namespace QV::Testing
