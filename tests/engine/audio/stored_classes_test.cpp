/*
 * Builds one audio scene in memory, in which a track holds a cue, an instance plays that cue and
 * filter data points at the cue's clip, then saves, loads and clones it. Both results go through
 * the same checks: links must lead to objects inside the same copy, and the timing must still come
 * out through the track. The shared stored-class suite also runs over the audio classes.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/audio/audio_classes.h"
#include "engine/audio/audio_cue.h"
#include "engine/audio/audio_instance.h"
#include "engine/audio/audio_source.h"
#include "engine/audio/audio_track.h"
#include "engine/audio/voice_filter_data.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Audio, StoredClass, ClassesOf(RegisterAudioClasses), StoredClassName);

// The older revision embeds nothing: it stores the samples whatever the clip asks for.
TEST(AudioScene, IsSavedLoadedClonedAndTimed) {
  const auto clip = MakeObject<CAudioData>();
  clip->Format = WaveFormat::Pcm(8000, 16, 1);
  clip->EnableEmbed = true;
  clip->EmbedFormat = AEF_ACC;
  ASSERT_EQ(clip->SetPcmData(Bytes(2 * 4096)), QV_S_OK);  // 512 ms
  const auto cue = MakeObject<CAudioCue>();
  cue->AudioData = clip;
  cue->StartTime = 300;
  cue->Padding = 8;
  const auto track = MakeObject<CAudioTrack>();
  track->Speed = 2;
  track->Loop = 3;
  ASSERT_EQ(track->AddCue(cue, false), QV_S_OK);
  const auto source = MakeObject<CAudioSource>();
  ASSERT_EQ(source->AddCue(track), QV_S_OK);
  const auto filter = MakeObject<CQVVoiceFilterData>();
  // Shares the clip with the cue, so the copies can be checked for holding one clip and not two.
  filter->OwnedObject = clip;
  source->CustomData = filter;
  const auto instance = MakeObject<CAudioInstance>();
  EXPECT_EQ(instance->SetPlayedObject(cue), QV_S_OK);
  instance->DelayTime = 70;
  source->Banks = {instance};
  source->BankTime = {{5, 6}};

  const auto loaded = SaveAndLoad<CAudioSource>(source);
  ASSERT_TRUE(loaded);
  CPointer<CBase> clone;
  PointerMap map;
  // The clone is made from the loaded scene, so a link lost in loading shows in both passes of the
  // loop below.
  ASSERT_EQ(loaded->CloneWithMap(clone, map), QV_S_OK);
  for (CAudioSource* scene : {loaded.Get(), static_cast<CAudioSource*>(clone.Get())}) {
    const auto& ownTrack = dynamic_cast<CAudioTrack&>(*scene->Cues.at(0));
    const auto& ownCue = dynamic_cast<CAudioCue&>(*ownTrack.GetCues().at(0));
    const auto& ownInstance = dynamic_cast<CAudioInstance&>(*scene->Banks.at(0));
    EXPECT_EQ(ownCue.MasterCue.Get(), &ownTrack);
    EXPECT_EQ(ownInstance.PlayedObject.Get(), &ownCue);
    EXPECT_EQ(ownInstance.DelayTime, 70);
    EXPECT_EQ(dynamic_cast<CQVVoiceFilterData&>(*scene->CustomData).OwnedObject.Get(),
              ownCue.AudioData.Get());
    EXPECT_EQ(scene->BankTime, source->BankTime);
    EXPECT_EQ(ownCue.AudioData->EnableEmbed, !OLDER_REVISION);
    // The track's speed of 2 halves the cue's start, 300 / 2 = 150, and the duration, (300 + 512 +
    // 8) / 2 = 410.
    EXPECT_EQ(ownCue.ComposeTiming().Start, 150);
    EXPECT_EQ(ownCue.ComposeTiming().Loop, 3);
    EXPECT_FLOAT_EQ(ownTrack.GetOwnDuration(), (300 + 512 + 8) / 2);
  }
}

}  // namespace QV::Testing
