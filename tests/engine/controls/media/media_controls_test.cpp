/*
 * Checks how the media controls turn a time into the values of their targets and how older stored
 * layouts convert to the present one. LoadPresent and Converts carry the storage side: both load a
 * packed level behind its base levels and compare what is saved again with expected bytes. The
 * tests of behaviour attach a control to an object, apply times in and out of order and compare
 * the target with numbers worked out from the keys. Several go on with the same control after
 * clearing its keys or its Active flag, so the order of their steps matters.
 */
#include <tuple>

#include "engine/controls/media/anm_image_control.h"
#include "engine/controls/media/boolean_control.h"
#include "engine/controls/media/camera_control.h"
#include "engine/controls/media/environment_controls.h"
#include "engine/controls/media/light_control.h"
#include "engine/controls/media/light_range_controls.h"
#include "engine/controls/media/video_controls.h"
#include "engine/image/image_classes.h"
#include "engine/scene/environment/image_light.h"
#include "engine/scene/materials/textures.h"
#include "tests/engine/controls/keyed.h"
#include "tests/engine/core/copies.h"
#include "tests/engine/core/filler.h"
#include "tests/engine/image/pictures.h"

namespace QV::Testing {
namespace {

using enum EPlayFrame;
using enum EPlayState;
using enum EDofEffect;

// Loads a level of the present layout, which has to be saved as it came.
template <typename T>
CPointer<T> LoadPresent(const Bytes& bases, const Bytes& level) {
  CPointer<T> control = LoadControl<T>(Pack(bases, level));
  EXPECT_TRUE(control && SavesAs(control, level));
  // After a failed load a fresh object is returned, so the calling test can go on without a null
  // pointer.
  return control ? control : MakeObject<T>();
}

// Whether an old level turns into one of the present layout.
template <typename T>
bool Converts(const Bytes& bases, const Bytes& old, const Bytes& present) {
  const CPointer<T> control = LoadControl<T>(Pack(bases, old));
  return control && SavesAs(control, present);
}

TEST(VideoTrackControl, ChoosesTheVideoAndItsFrame) {
  // The stored clips are video 1 at 100 played twice, video 9 at 10000 played five times and video
  // 0 at 20000 played once.
  const auto control = LoadPresent<CVideoTrackControl>(
      DataLevels(2), Pack(1, 3, 3, TimeKey(100), 1, 1, 1, 2, TimeKey(10000), 1, 1, 9, 5, TimeKey(20000), 1, 1,
                          0, 1, 2, TransitionKey(0), 1, 1, 0.f, true, TransitionKey(1000), 1, 1, 1.f, false));
  const auto track = Animate<CVideoTrack>(control, 250);
  // The time is a quarter of the way from volume 0 to 1. Mute can't blend and keeps the value of
  // the earlier key.
  EXPECT_EQ(track->Volume, 0.25f);
  EXPECT_TRUE(track->Mute);
  // The ends of the clips follow from these lengths: video 1 lasts 3000, so two plays from 100 end
  // at 6100. There is no video 9, so that clip is over right after 10000.
  for (const Time length : {1000, 3000}) track->Videos.emplace_back(MakeObject<CVideo>())->Length = length;
  track->Modified = false;

  using State = std::tuple<int32_t, Time, EPlayFrame, bool>;
  const auto stateAt = [&](Time time) {
    EXPECT_EQ(control->ApplyControls(time), QV_S_OK);
    return State{track->PlayIndex, track->StartTime, track->PlayFrame, track->Loop};
  };
  // The times lie on both sides of each clip's edges. Once a clip is over, the first frame of the
  // next one waits, with that clip's start time. After 21000 nothing follows, so the last frame
  // stays. Before the first key the index is 0, although that key names video 1.
  const std::pair<Time, State> cases[] = {
      {0, {0, 100, PF_FirstFrame, false}},        {100, {1, 100, PF_UpdateFrame, true}},
      {6100, {1, 100, PF_UpdateFrame, false}},    {6101, {9, 10000, PF_FirstFrame, false}},
      {10000, {9, 10000, PF_UpdateFrame, false}}, {10001, {0, 20000, PF_FirstFrame, false}},
      {21000, {0, 20000, PF_UpdateFrame, false}}, {21001, {0, 20000, PF_LastFrame, false}}};
  for (const auto& [time, state] : cases) EXPECT_EQ(stateAt(time), state) << time;
  // Playing must not make the track count as modified.
  EXPECT_FALSE(track->Modified);

  // Without clips the index is -1. Without volume keys the track goes back to a volume of 1,
  // whereas CVideoControl leaves the volume it finds.
  control->ClipKeys.clear();
  control->VolumeKeys.clear();
  track->Volume = 0;
  EXPECT_EQ(stateAt(0), State(-1, 0, PF_FirstFrame, false));
  EXPECT_EQ(track->Volume, 1);
}

TEST(VideoControl, HoldsTheStateAndFadesTheVolume) {
  const auto control = LoadPresent<CVideoControl>(
      DataLevels(), Pack(1, 2, 2, TimeKey(0), 1, 0, PS_Playing, TimeKey(2000), 1, 0, PS_Paused, 2,
                         TransitionKey(0), 1, 0, 0.f, TransitionKey(1000, TT_EASE_IN), 1, 0, 1.f));
  const auto video = Animate<CVideo>(control, 500);
  // Ease-in squares the fraction: (500 / 1000)^2 = 0.25.
  EXPECT_EQ(video->Volume, 0.25f);
  control->VolumeKeys.clear();
  // A state holds from its own key on, so 1999 still plays and 2000 pauses. A time before the
  // first key takes the first state.
  for (const auto& [time, state] : {std::pair{1999, PS_Playing}, {2000, PS_Paused}, {-10, PS_Playing}}) {
    ASSERT_EQ(control->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(video->PlayState, state) << time;
  }
  EXPECT_EQ(video->Volume, 0.25f);
  control->StateKeys.clear();
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
}

TEST(VideoControls, ConvertOldLayouts) {
  // Old times are fractional and get rounded: 999.5 becomes 1000 and 0.4 becomes 0.
  const Bytes keys = Pack(List(999.5f), List(2)), volumes = Pack(List(0.4f), 1, 0.5f, TT_STEP);
  const Bytes state = Pack(1, 2, 1, TimeKey(1000), 1, 0, PS_Stopped),
              clip = Pack(1, 3, 1, TimeKey(1000), 1, 1, 2, 1);
  // An old volume key knows nothing of Mute and gets false, just as an old clip gets a play count
  // of 1.
  const Bytes track = Pack(1, TransitionKey(0, TT_STEP), 1, 1, 0.5f, false);
  EXPECT_TRUE(Converts<CVideoControl>(DataLevels(), Pack(1, 0, keys), Pack(state, 0)));
  EXPECT_TRUE(Converts<CVideoControl>(DataLevels(), Pack(1, 1, keys, volumes),
                                      Pack(state, 1, TransitionKey(0, TT_STEP), 1, 0, 0.5f)));
  EXPECT_TRUE(Converts<CVideoTrackControl>(DataLevels(), Pack(1, 0, keys), Pack(clip, 0)));
  EXPECT_TRUE(Converts<CVideoTrackControl>(DataLevels(), Pack(1, 1, keys, volumes), Pack(clip, track)));
  // The 7 in this older clip record isn't taken over as the video's index: the clip converts to
  // -1, played once.
  EXPECT_TRUE(Converts<CVideoTrackControl>(
      DataLevels(), Pack(1, 2, 1, TimeKey(5), 1, 0, 7, 1, TransitionKey(0, TT_STEP), 1, 0, 0.5f),
      Pack(1, 3, 1, TimeKey(5), 1, 1, -1, 1, track)));
  // Times and values have to be equal in number. Two times with one state are refused, and so is a
  // volume without a time.
  EXPECT_FALSE(LoadControl<CVideoControl>(Pack(DataLevels(), 1, 0, List(0.f, 1.f), List(2))));
  EXPECT_FALSE(LoadControl<CVideoControl>(Pack(DataLevels(), 1, 1, keys, List(), 1, 0.5f, TT_STEP)));
}

TEST(ImageLightControl, SwitchesAndFades) {
  const Bytes level =
      Pack(1, 1, 2, TransitionKey(0), 1, 0, true, 0.f, TransitionKey(1000, TT_EASE_IN), 1, 0, false, 2.f);
  // The old layout keeps the transitions in a list of their own, so each has to find the key in
  // the same place. 999.6 rounds to 1000.
  EXPECT_TRUE(Converts<CImageLightControl>(
      DataLevels(), Pack(1, 0, List(0.f, 999.6f), 2, true, 0.f, false, 2.f, List(TT_LINEAR, TT_EASE_IN)),
      level));
  // Halfway, ease-in gives 0.5^2 * 2 = 0.5. The frequency of 2 in the base levels has no effect:
  // scaled, 500 would already reach the last key.
  const auto light = Animate<CImageLight>(LoadPresent<CImageLightControl>(DataLevels(2), level), 500);
  EXPECT_EQ(std::pair(light->Active, light->Strength), std::pair(true, 0.5f));
  ASSERT_EQ(light->ApplyControls(1000), QV_S_OK);
  EXPECT_EQ(std::pair(light->Active, light->Strength), std::pair(false, 2.f));
}

TEST(HDRControl, EasesNumbersAndHoldsChoices) {
  const Bytes first = Pack(true, 0.f, 0.f, false, 0.f, 0.f, 0.f, EGlareType::GT_Camera, 0.f);
  const Bytes last = Pack(false, 2.f, 4.f, true, 6.f, 8.f, 10.f, EGlareType::GT_SunnyCross, 12.f);
  const Bytes level =
      Pack(1, 1, 2, TransitionKey(0, TT_EASE_IN), 1, 0, first, TransitionKey(1000), 1, 0, last);
  EXPECT_TRUE(Converts<CHDRControl>(DataLevels(),
                                    Pack(1, 0, List(0.f, 999.6f), List(first, last), List(3, 0)), level));
  // The later key's transition counts. It is linear, so the numbers are halfway, where the first
  // key's ease-in would give a quarter. The switches and the glare type stay with the earlier key.
  const auto scene = Animate<CScene>(LoadPresent<CHDRControl>(DataLevels(), level), 500);
  EXPECT_EQ(Pack(scene->HDREnable, scene->HDRBrightThreshold, scene->HDRBloomScale, scene->HDRToneEnable,
                 scene->HDRGaussianScalar, scene->HDRExposure, scene->HDRAdaptSpeed, scene->HDRGlareType,
                 scene->HDRGlareScale),
            Pack(true, 1.f, 2.f, false, 3.f, 4.f, 5.f, EGlareType::GT_Camera, 6.f));
}

CPointer<CImage> MakeImage(int32_t width, const std::vector<uint8_t>& channels) {
  auto image = MakeObject<CImage>();
  image->QVImage = MakePicture(PF_BGR8, width, 1, channels);
  image->EnableEmbed = false;
  return image;
}

TEST(AnmImageControl, DrawsTheFrameOfATimeAlsoAfterALoadAndAClone) {
  RegisterImageClasses();
  RegisterClasses<CAnmImageControl, CTextureMap>();
  const auto control = MakeObject<CAnmImageControl>();
  const auto image = MakeImage(2, {7, 7, 7});
  control->TargetImage = image;
  control->AnmImage = MakeObject<CAnmImage>();
  // An animation without frames is no error; there is just nothing to draw.
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  // A delay counts tens of time units and is waited before its own frame appears. Frame 1 thus
  // starts at 100 and frame 2 at 100 + 200 = 300, which is also the end time. The delay of frame 0
  // counts only when the animation repeats.
  for (const uint8_t delay : {5, 10, 20})
    control->AnmImage->Frames.push_back({.Delay = delay, .Pos = {1, 0}, .Image = MakeImage(3, {delay})});
  EXPECT_EQ(control->GetEndTime(), 300);
  const auto texture = MakeObject<CTextureMap>();
  texture->Image = image;
  ASSERT_EQ(texture->AddControl(control), QV_S_OK);

  // Frames are drawn from x = 1 on, so channel 0 belongs to a pixel that must stay 7. Channel 3
  // opens the second pixel, where a frame leaves its delay as the colour.
  const auto drawnAt = [](CBase* object, Time time) {
    auto& map = dynamic_cast<CTextureMap&>(*object);
    EXPECT_EQ(map.ApplyControls(time), QV_S_OK);
    const auto channels = ChannelsOf(dynamic_cast<CImage&>(*map.Image).QVImage);
    EXPECT_EQ(channels.at(0), 7);
    return channels.at(3);
  };
  // The times jump back and forth, so a control that only counts on from its last frame would
  // fail. Outside the range the nearest end holds.
  for (const auto& [time, value] : {std::pair{50, 5}, {2000, 20}, {299, 10}, {-20, 5}, {300, 20}, {100, 10}})
    EXPECT_EQ(drawnAt(texture, time), value) << time;

  // A pass lasts 300 + 50 = 350, and RT_CYCLE then runs it backwards: 399 mirrors to 700 - 399 =
  // 301, still frame 2, and 401 to 299, frame 1.
  control->Repeat = ERepeatType::RT_CYCLE;
  for (const auto& [time, value] : {std::pair{299, 10}, {300, 20}, {399, 20}, {401, 10}, {700, 5}})
    EXPECT_EQ(drawnAt(texture, time), value) << time;
  // RT_WRAP starts over after 350, so 650 reads as 300 and 450 as 100.
  control->Repeat = ERepeatType::RT_WRAP;
  for (const auto& [time, value] : {std::pair{349, 20}, {350, 5}, {650, 20}, {450, 10}})
    EXPECT_EQ(drawnAt(texture, time), value) << time;
  PointerMap map;
  CPointer<CBase> clone;
  ASSERT_EQ(texture->CloneWithMap(clone, map), QV_S_OK);
  // The clone has to draw into a picture of its own. The original still shows the 10 from its last
  // drawing, at 450.
  EXPECT_EQ(drawnAt(clone, 350), 5);
  EXPECT_EQ(ChannelsOf(image->QVImage)[3], 10);
  const auto loaded = SaveAndLoad(texture.Get());
  ASSERT_TRUE(loaded);
  EXPECT_EQ(drawnAt(loaded, 350), 5);

  // Undone, by itself and behind another control.
  const auto first = MakeObject<CAnmImageControl>();
  first->TargetImage = image;
  ASSERT_EQ(texture->InsertControlBefore(control, first), QV_S_OK);
  for (CAnmImageControl* edited : {control.Get(), first.Get()}) {
    const auto saved = CloneOf(*edited);
    ReleaseList released;
    // The copy was made of the control alone, without its texture. Assigning it back has to leave
    // the texture's picture drawn as before.
    ASSERT_EQ(saved->AssignTo(edited, released), QV_S_OK);
    for (const auto& [time, value] : {std::pair{350, 5}, {450, 10}}) EXPECT_EQ(drawnAt(texture, time), value);
  }
  // A copy takes its target from the new owner and doesn't hold on to the old picture.
  const auto other = MakeObject<CTextureMap>();
  ASSERT_EQ(other->AddControl(CloneOf(*control)), QV_S_OK);
  EXPECT_EQ(other->ApplyControls(0), QV_E_INVALIDARG) << "it has no picture yet";
}

TEST(AnmImageControl, IsStoredWithoutTheDataControlLevel) {
  RegisterImageClasses();
  const Bytes animation = MakeRecord("CAnmImage", 7, Pack(2, 1, 0, 0));
  // The control names record 7, the animation, as its target too. The identifier of the animation
  // takes four bytes in layout 2.0 and eight in 2.1.
  for (const Bytes& level : {Pack(2, 0, 7), Pack(2, 1, uint64_t{7})}) {
    const auto control = LoadControl<CAnmImageControl>(Pack(ControlLevels(1, 7), level), animation);
    ASSERT_TRUE(control && control->AnmImage);
    EXPECT_EQ(control->ApplyControls(0), QV_E_INVALIDARG) << "its target is no image";
  }
}

TEST(AnmImageControl, KeepsWhateverAFileNamesAsItsTarget) {
  RegisterImageClasses();
  RegisterClasses<CAnmImageControl, CTextureMap>();
  const auto texture = MakeObject<CTextureMap>();
  const auto image = MakeImage(2, {7, 7, 7});
  const auto control = MakeObject<CAnmImageControl>();
  texture->Image = image;
  ASSERT_EQ(texture->AddControl(control), QV_S_OK);
  control->AnmImage = MakeObject<CAnmImage>();
  control->AnmImage->Frames.push_back({.Pos = {1, 0}, .Image = image});  // drawn onto itself

  // Without a target image the file names the texture itself, which can't be drawn on but must not
  // be forgotten either.
  for (const bool hasImage : {false, true}) {
    if (hasImage) control->TargetImage = image;
    // The second round saves what the first load kept, so a target that is lost on loading shows
    // up.
    const auto loaded = SaveAndLoad(SaveAndLoad(texture.Get()).Get());
    ASSERT_TRUE(loaded && loaded->Controls);
    EXPECT_EQ(loaded->ApplyControls(0), hasImage ? QV_S_OK : QV_E_INVALIDARG);

    struct : Filler {
      // A later call overwrites an earlier one, so the object reported last is compared.
      CBase* target = nullptr;
      void ObjectMember(std::u16string_view, CBase* object) override { target = object; }
    } inspector;
    loaded->Controls->DescribeMembers(inspector);
    EXPECT_EQ(inspector.target, hasImage ? static_cast<CBase*>(loaded->Image.Get()) : loaded.Get());
  }
}

TEST(LightControl, FollowsItsFrequencyAndKeepsTheModifiedFlag) {
  // The frequency of 2 turns 250 into 500. That is half of the way to the colour at 1000, and a
  // quarter of the way from 4 to 8, which gives a multiplier of 5.
  const auto control = LoadPresent<CLightControl>(
      FamilyLevels(2), Pack(2, 4, 2, TransitionKey(0), 1, 0, Vector(), TransitionKey(1000), 1, 0,
                            Vector{2, 1, 0}, 2, TransitionKey(0), 1, 0, 4.f, TransitionKey(2000), 1, 0, 8.f));
  control->Active = false;
  const auto light = Animate<CDirectionalLight>(control, 250);
  EXPECT_EQ(light->Multiplier, 1);
  control->Active = true;
  // Animating must neither set nor clear the flag, so both states are tried.
  for (const bool modified : {true, false}) {
    light->Modified = modified;
    ASSERT_EQ(light->ApplyControls(250), QV_S_OK);
    EXPECT_EQ(CLightValues::Of(*light), (CLightValues{{1, 0.5f, 0}, 5}));
    EXPECT_EQ(light->Modified, modified);
  }
  // Without colour keys a colour set by hand survives, while the multiplier moves on to 6.
  control->ColorKeys.clear();
  light->Rgb = RGB_BLUE;
  ASSERT_EQ(light->ApplyControls(500), QV_S_OK);
  EXPECT_EQ(CLightValues::Of(*light), (CLightValues{RGB_BLUE, 6}));
}

TEST(LightControl, ConvertsOldLayouts) {
  const Vector color{1, 2, 3};
  const auto key = [&](Time time, ETransitionType type) {
    return Pack(2, 4, 1, TransitionKey(time, type), 1, 0, color);
  };
  // The bases carry an offset of 100 and a frequency of 2, which older keys absorb. Layout 2.0
  // gives 15 / 2 - 100 = -92.5, rounded up to -92. Layouts 2.1 and 2.2 only divide, so 7.5 becomes
  // 8, and 2.3 keeps 15.
  const Bytes bases = Pack(OldDataLevels(100, 2), 2, 0), step = TransitionKey(15, TT_STEP);
  EXPECT_TRUE(
      Converts<CLightControl>(bases, Pack(2, 0, List(color), List(15.f)), Pack(key(-92, TT_LINEAR), 0)));
  EXPECT_TRUE(
      Converts<CLightControl>(bases, Pack(2, 1, List(color), List(15.f)), Pack(key(8, TT_LINEAR), 0)));
  EXPECT_TRUE(
      Converts<CLightControl>(bases, Pack(2, 2, List(15.f), 1, color, TT_STEP), Pack(key(8, TT_STEP), 0)));
  // A key of layout 2.3 splits into a colour key and a multiplier key. Where no multiplier is
  // stored, it becomes 1.
  EXPECT_TRUE(Converts<CLightControl>(bases, Pack(2, 3, 1, step, 1, 0, color),
                                      Pack(key(15, TT_STEP), 1, step, 1, 0, 1.f)));
  EXPECT_TRUE(Converts<CLightControl>(bases, Pack(2, 3, 1, step, 1, 1, color, 4.f),
                                      Pack(key(15, TT_STEP), 1, step, 1, 0, 4.f)));
  // The frequency goes back to 1 once the key times have absorbed it, or it would count twice.
  EXPECT_EQ(LoadControl<CLightControl>(Pack(bases, 2, 2, 0, 0))->Frequency, 1);
}

TEST(PointLightControl, IgnoresActiveAndFrequency) {
  const auto control = LoadPresent<CPointLightControl>(
      DataLevels(2), Pack(2, 4, 2, TransitionKey(0), 1, 0, 4.f, TransitionKey(1000), 1, 0, 0.f));
  // Unlike CLightControl, this control works while not Active and takes the time unscaled: a
  // quarter of the way from 4 to 0 is 3.
  control->Active = false;
  const auto light = Animate<CPointLight>(control, 250);
  EXPECT_EQ(light->Range, 3);
  // At 60 frames a second a frame lasts 16.67, so 10 moves to the nearest one, at 17.
  ASSERT_EQ(control->SetKey({At(10), 9}, 60), QV_S_OK);
  EXPECT_EQ(TimesOf(control->Keys), (std::vector{0, 17, 1000}));
}

TEST(PointLightControl, SnapsOldKeysToFrames) {
  // Both times snap to the frame at 17. The later key stays, with its value of 5 and its own
  // transition. Of an old vector just the first number is used.
  const Bytes times = List(10.f, 20.f);
  const auto key = [](ETransitionType type) { return Pack(2, 4, 1, TransitionKey(17, type), 1, 0, 5.f); };
  const std::pair<Bytes, ETransitionType> cases[] = {
      {Pack(2, 0, times, List(CVector4(), CVector4{5, 6, 7, 8})), TT_LINEAR},
      {Pack(2, 1, times, List(0.f, 5.f)), TT_LINEAR},
      {Pack(2, 2, times, 2, 0.f, TT_LINEAR, 5.f, TT_STEP), TT_STEP},
      {Pack(2, 3, 2, TransitionKey(10), 1, 0, 0.f, TransitionKey(20, TT_STEP), 1, 0, 5.f), TT_STEP}};
  for (const auto& [old, type] : cases)
    EXPECT_TRUE(Converts<CPointLightControl>(DataLevels(2), old, key(type)));
  EXPECT_EQ(LoadControl<CPointLightControl>(Pack(DataLevels(2), 2, 3, 0))->Frequency, 1);
}

TEST(SpotLightControl, MovesTheConeAndConvertsOldLayouts) {
  const Vector cone{4, 8, 12};
  const auto key = [&](ETransitionType type) { return Pack(TransitionKey(1000, type), 1, 0, cone, 16.f); };
  const auto control = LoadPresent<CSpotLightControl>(
      DataLevels(2), Pack(2, 3, 2, TransitionKey(0), 1, 0, Bytes(16), key(TT_LINEAR)));
  const auto light = Animate<CSpotLight>(control, 250);
  EXPECT_EQ(std::tuple(light->Falloff, light->Phi, light->Theta, light->Range), std::tuple(1, 2, 3, 4));
  // Without keys nothing is reset, so the values from before have to be there still.
  control->Keys.clear();
  ASSERT_EQ(light->ApplyControls(250), QV_S_OK);
  EXPECT_EQ(std::tuple(light->Falloff, light->Phi, light->Theta, light->Range), std::tuple(1, 2, 3, 4));

  const Bytes lists = Pack(List(999.5f), List(cone));
  // Layouts 2.0 and 2.1 have no transitions, so their keys become linear. From the vector in 2.0
  // just the 16 becomes the range.
  const std::pair<Bytes, ETransitionType> cases[] = {
      {Pack(2, 0, lists, List(CVector4{16, 1, 1, 1})), TT_LINEAR},
      {Pack(2, 1, lists, List(16.f)), TT_LINEAR},
      {Pack(2, 2, lists, List(16.f), List(TT_STEP)), TT_STEP}};
  for (const auto& [old, type] : cases)
    EXPECT_TRUE(Converts<CSpotLightControl>(DataLevels(2), old, Pack(2, 3, 1, key(type))));
}

TEST(CameraControl, ScalesTheTimeOfTheViewVolumeAlone) {
  const Bytes zero = Pack(TransitionKey(0), 1, 0), end = Pack(TransitionKey(1000), 1, 0);
  // Focus and field of view take 250 as it is and get a quarter of their last key. The view volume
  // runs at 2 * 250 = 500 and gets half of 2, 4, 6 and 8.
  const auto control = LoadPresent<CCameraControl>(
      FamilyLevels(2), Pack(2, 4, 2, zero, DOF_Gauss, Bytes(12), end, DOF_Hybrid, 4.f, 8.f, 12.f, 2, zero,
                            0.f, end, 16.f, 2, zero, Bytes(16), end, 2.f, 4.f, 6.f, 8.f));
  const auto camera = Animate<CCamera>(control, 250);
  const CCameraValues expected{{0, 1, 0}, 1, 2, 3, DOF_Gauss, 4};
  EXPECT_EQ(CCameraValues::Of(*camera), expected);
  EXPECT_EQ(std::tuple(camera->VolumeL, camera->VolumeR, camera->VolumeT, camera->VolumeB),
            std::tuple(1, 2, 3, 4));

  // An assignment passes the values on. A copy has none, and writes none while it is not Active.
  const auto assigned = MakeObject<CCameraControl>();
  ReleaseList released;
  ASSERT_EQ(control->AssignTo(assigned, released), QV_S_OK);
  EXPECT_EQ(assigned->Values, expected);
  // While not Active the control goes on writing the values it computed last. FrustumFov returns
  // to 4, although the keys would give 0 at time 0.
  control->Active = false;
  camera->WorldEyeUp = {1, 0, 0};
  camera->FrustumFov = 1;
  ASSERT_EQ(camera->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(camera->WorldEyeUp, Vector::UNIT_X) << "it turns with the camera alone";
  EXPECT_EQ(camera->FrustumFov, 4);
  CPointer<CBase> copy;
  ASSERT_EQ(control->CreateCopy(copy), QV_S_OK);
  EXPECT_EQ(CCameraValues::Of(*Animate<CCamera>(static_cast<CControl*>(copy.Get()), 0)),
            CCameraValues::Of(CCamera()));
}

TEST(CameraControl, ConvertsOldLayouts) {
  const auto keys = [](ETransitionType type) {
    return Pack(2, 4, 1, TransitionKey(10, type), 1, 0, DOF_CoC, 1.f, 2.f, 3.f, 1, TransitionKey(20, type), 1,
                0, 4.f);
  };
  const Bytes records = Pack(List(10.f), 1, 1.f, 2.f, 3.f, DOF_CoC, TT_STEP, List(20.f), 1, 4.f, TT_STEP);
  const CVector4 volume{5, 6, 7, 8};
  // Layouts 1.0 and 2.0 leave no keys. 2.1 has no transitions and becomes linear, 2.2 stores them,
  // and 2.3 adds the view volume. The effect moves from behind the focus numbers to the front.
  const std::pair<Bytes, Bytes> cases[] = {
      {Pack(1, 0, List(Vector()), List(1.f)), Pack(2, 4, 0, 0, 0)},
      {Pack(2, 0, List(1.f)), Pack(2, 4, 0, 0, 0)},
      {Pack(2, 1, List(10.f), List(1.f), List(2.f), List(3.f), List(DOF_CoC), List(20.f), List(4.f)),
       Pack(keys(TT_LINEAR), 0)},
      {Pack(2, 2, records), Pack(keys(TT_STEP), 0)},
      {Pack(2, 3, records, List(30.f), 1, volume, TT_STEP),
       Pack(keys(TT_STEP), 1, TransitionKey(30, TT_STEP), 1, 0, volume)}};
  for (const auto& [old, present] : cases)
    EXPECT_TRUE(Converts<CCameraControl>(FamilyLevels(2), old, present));
}

TEST(BooleanControl, SwitchesWithItsParentAndAfterIt) {
  const auto control = MakeObject<CBooleanControl>();
  control->Keys = {{{0}, true}, {{500}, false}, {{1000}, true}};
  control->Repeat = ERepeatType::RT_WRAP;
  const auto node = Animate<CNode>(control, 0);
  const auto parent = MakeObject<CNode>();
  parent->Active = false;
  node->SetParent(parent);
  const auto isOnAt = [&](Time time) { return node->ApplyControls(time).Ok() && node->Active; };
  // The keys repeat after 1000, so 1700 reads as 700 and 1250 as 250. A negative time isn't
  // wrapped: -50 would read as 950 and be off, but the first key holds.
  for (const auto& [time, on] : {std::pair{-50, true}, {1700, false}, {1250, true}})
    EXPECT_EQ(isOnAt(time), on) << time;

  DepthCounter depth;
  EXPECT_EQ(control->GetDataUpdateDepth(0, depth), QV_S_FALSE);
  // From here on the result also needs the parent, which is reported as a depth of 1.
  control->ReferenceParent = true;
  EXPECT_EQ(control->GetDataUpdateDepth(0, depth), QV_S_OK);
  EXPECT_EQ(depth, 1);
  // The key at 0 is on, but a parent that is off wins. Without keys the parent decides alone, and
  // without a parent the node is on.
  EXPECT_FALSE(isOnAt(0));
  control->Keys.clear();
  EXPECT_FALSE(isOnAt(0));
  node->SetParent(nullptr);
  EXPECT_TRUE(isOnAt(0));
  control->ReferenceParent = false;
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
}

TEST(BooleanControl, ReportsItsLatestKey) {
  CBooleanControl control;
  control.Keys = {{{100}, true}, {{500}, false}};
  control.Priority = 1;
  EXPECT_FALSE(control.IsDefinedAt(99));
  EXPECT_TRUE(control.IsDefinedAt(100));
  // A key that starts later beats the best activity so far, whatever its priority. At an equal
  // start of 500 the control's priority of 1 beats 0 but not 1.
  const std::tuple<Time, CControl::Activity, int> cases[] = {{50, {0, 0, 0}, 0},
                                                             {700, {400, 400, 9}, 2},
                                                             {700, {500, 0, 0}, 2},
                                                             {700, {500, 0, 1}, 0},
                                                             {700, {600, 0, 0}, 0}};
  for (auto [time, best, answer] : cases) {
    EXPECT_EQ(control.QueryLatestEvent(time, best), answer);
    EXPECT_EQ(best.End, answer ? 500 : 0);
  }
}

TEST(BooleanControl, ReadsEveryLayoutButTheFirst) {
  // A byte of 7 reads as true. Layouts 2.1 and 2.2 have no flag for the parent and get false.
  const Bytes keys = Pack(2, 4, 1, TimeKey(500), 1, 0, true), on = List(uint8_t{7});
  EXPECT_TRUE(Converts<CBooleanControl>(DataLevels(), Pack(2, 1, List(499.5f), on), Pack(keys, false)));
  EXPECT_TRUE(Converts<CBooleanControl>(DataLevels(), Pack(2, 2, List(500), on), Pack(keys, false)));
  EXPECT_TRUE(Converts<CBooleanControl>(DataLevels(), Pack(2, 3, List(500), on, true), Pack(keys, true)));
  EXPECT_TRUE(LoadPresent<CBooleanControl>(DataLevels(), Pack(keys, true))->ReferenceParent);
  EXPECT_FALSE(LoadControl<CBooleanControl>(Pack(DataLevels(), 2, 0, 0, 0)));
  EXPECT_FALSE(LoadControl<CBooleanControl>(Pack(DataLevels(), 2, 2, List(), on)));
}

TEST(MediaControls, RefuseATargetOfAnotherClass) {
  const auto boolean = MakeObject<CBooleanControl>();
  // Without keys and without this flag the control returns before it looks at its target, and the
  // refusal below wouldn't be reached.
  boolean->ReferenceParent = true;
  const CPointer<CControl> controls[] = {
      MakeObject<CVideoTrackControl>(), MakeObject<CVideoControl>(),  MakeObject<CImageLightControl>(),
      MakeObject<CHDRControl>(),        MakeObject<CLightControl>(),  MakeObject<CPointLightControl>(),
      MakeObject<CSpotLightControl>(),  MakeObject<CCameraControl>(), boolean};
  for (CControl* control : controls) {
    const auto other = MakeObject<CTextureMap>();
    ASSERT_EQ(other->AddControl(control), QV_S_OK);
    EXPECT_EQ(other->ApplyControls(0), QV_E_INVALIDARG) << control->StoredName();
  }
}

}  // namespace
}  // namespace QV::Testing
