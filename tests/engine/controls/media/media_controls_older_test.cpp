/*
 * Checks that media controls can write an older stored layout, one with fractional key times, and
 * still animate their targets after a save and a load. A test fills a control's keys, packs the
 * expected level by hand and passes both to Replay, which compares, reloads and returns a freshly
 * animated target. Two further tests skip the storage and check that earlier evaluations don't
 * change a clip and that a looping picture changes frame exactly on the boundary.
 */
#include "engine/controls/media/anm_image_control.h"
#include "engine/controls/media/boolean_control.h"
#include "engine/controls/media/camera_control.h"
#include "engine/controls/media/environment_controls.h"
#include "engine/controls/media/light_control.h"
#include "engine/controls/media/light_range_controls.h"
#include "engine/controls/media/media_classes.h"
#include "engine/controls/media/video_controls.h"
#include "engine/scene/environment/image_light.h"
#include "tests/engine/controls/keyed.h"

namespace QV::Testing {
namespace {

// The control has to write the level; what is loaded from that animates a new object.
template <typename Target>
CPointer<Target> Replay(CControl* control, const Bytes& level, Time time) {
  RegisterMediaControlClasses();
  EXPECT_TRUE(SavesAs(control, level)) << control->StoredName();
  const auto loaded = SaveAndLoad(control);
  // Comparing again after the load catches a value that is written correctly but read back
  // wrongly.
  EXPECT_TRUE(loaded && SavesAs(loaded, level)) << control->StoredName();
  return Animate<Target>(loaded, time);
}

TEST(OlderMediaControls, Videos) {
  // Times and values lie in separate lists, but each volume is followed by its transition. At
  // 0.25, halfway to the key at 0.5, ease-in gives 0.5 squared times 4, so the volume is 1.
  const Bytes level = Pack(1, 1, List(0.5f), List(1), List(0.f, 0.5f), 2, 0.f, TT_LINEAR, 4.f, TT_EASE_IN);
  const auto clips = MakeObject<CVideoTrackControl>();
  clips->ClipKeys = {{{0.5f}, 1}};
  clips->VolumeKeys = {{At(0), 0}, {At(0.5f, TT_EASE_IN), 4}};
  const auto track = Replay<CVideoTrack>(clips, level, 0.25f);
  EXPECT_EQ(std::pair(track->StartTime, track->Volume), std::pair(0.5f, 1.f));

  const auto states = MakeObject<CVideoControl>();
  states->StateKeys = {{{0.5f}, EPlayState::PS_Paused}};
  states->VolumeKeys = {{At(0), 0}, {At(0.5f, TT_EASE_IN), 4}};
  EXPECT_EQ(Replay<CVideo>(states, level, 1)->PlayState, EPlayState::PS_Paused);
}

TEST(OlderMediaControls, AVideoTrackShowsTheSameNextToAKeyHoweverItGetsThere) {
  const auto control = MakeObject<CVideoTrackControl>();
  control->ClipKeys = {{{100}, 1}, {{300}, -1}};
  // Evaluating at 300 first moves the control to the later key. Going back to 100.002, just past
  // the first key, must still pick clip 1.
  const auto track = Animate<CVideoTrack>(control, 300);
  ASSERT_TRUE(track->ApplyControls(100.002f).Ok());
  EXPECT_EQ(track->PlayIndex, 1);
}

TEST(OlderMediaControls, ALoopingPictureShowsEachFrameOnTime) {
  const auto control = MakeObject<CAnmImageControl>();
  const auto image = MakeObject<CImage>();
  control->Repeat = ERepeatType::RT_WRAP;
  control->TargetImage = image;
  control->AnmImage = MakeObject<CAnmImage>();
  control->AnmImage->Frames.resize(3);
  for (auto& frame : control->AnmImage->Frames) frame.Delay = 10;
  // A delay of 10 lasts 100 units of time, so each time tried is the exact start of a frame. At
  // 5900 the index has to be 59 % 3 = 2 already.
  for (uint32_t frame = 0; frame < 60; ++frame) {
    EXPECT_TRUE(control->ApplyControls(100.f * static_cast<float>(frame)).Ok());
    EXPECT_EQ(control->LastIndex, frame % 3) << frame;
  }
}

TEST(OlderMediaControls, Environment) {
  const auto light = MakeObject<CImageLightControl>();
  light->Keys = {{At(0.5f, TT_STEP), true, 3}};
  EXPECT_EQ(Replay<CImageLight>(light, Pack(1, 0, List(0.5f), 1, true, 3.f, List(TT_STEP)), 0)->Strength, 3);

  const auto hdr = MakeObject<CHDRControl>();
  hdr->Keys = {{At(0.5f, TT_STEP), true, 3}};
  // The 25 zero bytes cover the six four-byte values and the one-byte switch that are stored
  // besides the first switch and the threshold.
  EXPECT_EQ(Replay<CScene>(hdr, Pack(1, 0, List(0.5f), 1, true, 3.f, Bytes(25), List(TT_STEP)), 0)
                ->HDRBrightThreshold,
            3);
}

TEST(OlderMediaControls, Lights) {
  const auto color = MakeObject<CLightControl>();
  color->ColorKeys = {{At(0), RGB_BLACK}, {At(1001), RGB_BLUE}};
  // The frequency scales the time: 250.25 * 2 = 500.5 is half of 1001, so half of the blue
  // arrives.
  color->Frequency = 2;
  const Bytes colors = Pack(2, 2, List(0.f, 1001.f), 2, RGB_BLACK, TT_LINEAR, RGB_BLUE, TT_LINEAR);
  EXPECT_EQ(Replay<CPointLight>(color, colors, 250.25f)->Rgb.z, 0.5f);

  const auto point = MakeObject<CPointLightControl>();
  point->Keys = {{At(100, TT_STEP), 3}};
  EXPECT_EQ(Replay<CPointLight>(point, Pack(2, 2, List(100.f), 1, 3.f, TT_STEP), 0)->Range, 3);

  const auto spot = MakeObject<CSpotLightControl>();
  spot->Keys = {{At(0.5f, TT_STEP), {1, 2, 3}, 4}};
  EXPECT_EQ(
      Replay<CSpotLight>(spot, Pack(2, 2, List(0.5f), List(Vector{1, 2, 3}), List(4.f), List(TT_STEP)), 0)
          ->Phi,
      2);
}

TEST(OlderMediaControls, CameraAndBoolean) {
  const auto lens = MakeObject<CCameraControl>();
  lens->DofKeys = {{At(0.5f), 1, 2, 3, EDofEffect::DOF_CoC}};
  lens->FovKeys = {{At(1.5f), 4}};
  lens->ViewVolKeys = {{At(2.5f), 5, 6, 7, 8}};
  const Bytes level = Pack(2, 3, List(0.5f), 1, 1.f, 2.f, 3.f, 2, 0, List(1.5f), 1, 4.f, 0, List(2.5f), 1,
                           5.f, 6.f, 7.f, 8.f, 0);
  // Time 0 lies before the three keys, so their values hold. VolumeB is the last number of its
  // key, so a slip in reading the fields before it shows here.
  EXPECT_EQ(Replay<CCamera>(lens, level, 0)->VolumeB, 8);

  const auto boolean = MakeObject<CBooleanControl>();
  boolean->Keys = {{{0}, true}, {{0.5f}, false}};
  EXPECT_FALSE(Replay<CNode>(boolean, Pack(2, 1, List(0.f, 0.5f), List(true, false)), 0.75f)->Active);
}

}  // namespace
}  // namespace QV::Testing
