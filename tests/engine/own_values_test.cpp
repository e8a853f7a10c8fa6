#include <functional>

#include "engine/controls/data/data_classes.h"
#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_classes.h"
#include "engine/controls/material/material_layer_control.h"
#include "engine/controls/material/material_uv_control.h"
#include "engine/controls/media/camera_control.h"
#include "engine/controls/media/environment_controls.h"
#include "engine/controls/media/light_control.h"
#include "engine/controls/media/light_range_controls.h"
#include "engine/controls/media/media_classes.h"
#include "engine/controls/media/video_controls.h"
#include "engine/controls/node/node_classes.h"
#include "engine/controls/node/post_effect_control.h"
#include "engine/core/core_classes.h"
#include "engine/scene/environment/image_light.h"
#include "engine/scene/environment/post_effect.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/controls/keyed.h"
#include "tests/engine/core/copies.h"

// An object has values of its own, and its controls show others in their place.
namespace QV::Testing {
namespace {

constexpr float OWN = 0.75f, SHOWN = 0.25f;

// A value of some class, and a control that shows another one in its place.
struct Animated {
  const char* name;
  std::function<CPointer<CTamor>()> makeObject;
  std::function<CPointer<CDataControl>()> makeControl;
  std::function<float&(CTamor&)> valueOf;
  float left = SHOWN;  // what the next clip goes on from

  friend void PrintTo(const Animated& animated, std::ostream* text) { *text << animated.name; }
};

template <typename Object, typename Control>
Animated Of(const char* name, auto value, void (*animate)(Control&), float left = SHOWN) {
  const auto makeObject = [=] {
    const auto object = MakeObject<Object>();
    if constexpr (requires { object->Variables; }) object->Variables.resize(1);
    std::invoke(value, *object) = OWN;
    return object;
  };
  const auto makeControl = [=] {
    const auto control = MakeObject<Control>();
    animate(*control);
    return control;
  };
  const auto valueOf = [=](CTamor& object) -> float& {
    return std::invoke(value, dynamic_cast<Object&>(object));
  };
  return {name, makeObject, makeControl, valueOf, left};
}

// Half of what it shows is the material's own.
void FadeByLayer(CMaterialLayerControl& layer) {
  const auto fade = MakeObject<CMaterialAttributeControl>();
  fade->SelfKeys.emplace_back().Opacity = 2 * SHOWN - OWN;
  EXPECT_EQ(layer.AddChannel(fade), QV_S_OK);
  EXPECT_EQ(layer.AddChannel(MakeObject<CMaterialAttributeControl>()), QV_S_OK);
}

const Animated ANIMATED[] = {
    Of<CStandardMaterial, CMaterialAttributeControl>(
        "material", &CStandardMaterial::Opacity,
        [](auto& control) { control.SelfKeys.emplace_back().Opacity = SHOWN; }),
    Of<CStandardMaterial, CMaterialLayerControl>("material_layer", &CStandardMaterial::Opacity, FadeByLayer,
                                                 OWN),
    Of<CStandardMaterial, CMaterialUVControl>(
        "texture", [](auto& material) -> float& { return material.TexUvRotate[TT_Diffuse]; },
        [](auto& control) { control.GetKeys(TT_Diffuse).emplace_back().Rotate = SHOWN; }),
    Of<CDirectionalLight, CLightControl>(
        "light", &CLight::Multiplier,
        [](auto& control) { control.MultiplierKeys.emplace_back().Multiplier = SHOWN; }),
    Of<CPointLight, CPointLightControl>("point_light", &CPointLight::Range,
                                        [](auto& control) { control.Keys.emplace_back().Range = SHOWN; }),
    Of<CSpotLight, CSpotLightControl>("spot_light", &CSpotLight::Range,
                                      [](auto& control) { control.Keys.emplace_back().Range = SHOWN; }),
    Of<CCamera, CCameraControl>("camera", &CCamera::FrustumFov,
                                [](auto& control) { control.FovKeys.emplace_back().FrustumFov = SHOWN; }),
    Of<CCamera, CCameraControl>("view_volume", &CCamera::VolumeL,
                                [](auto& control) { control.ViewVolKeys.emplace_back().VolumeLeft = SHOWN; }),
    Of<CImageLight, CImageLightControl>("image_light", &CImageLight::Strength,
                                        [](auto& control) { control.Keys.emplace_back().Strength = SHOWN; }),
    Of<CScene, CHDRControl>("HDR_settings", &CScene::HDRExposure,
                            [](auto& control) { control.Keys.emplace_back().Exposure = SHOWN; }),
    Of<CPostEffect, CPostEffectControl>(
        "post_effect", [](auto& effect) -> float& { return effect.Variables[0].Data.x; },
        [](auto& control) { control.Rows.emplace_back().Keys.emplace_back().afData.x = SHOWN; }),
    Of<CVideo, CVideoControl>("video", &CVideo::Volume,
                              [](auto& control) { control.VolumeKeys.emplace_back().Volume = SHOWN; }),
};

constexpr Time BEFORE = 0, PLAYING = 1000, AFTER = 2000;

// With nothing before and after it.
CPointer<CDataClipControl> PlayInAClip(CDataControl* control) {
  const auto timeline = MakeObject<CDataClipControl>();
  EXPECT_EQ(timeline->AddSource(control, false), QV_S_OK);
  for (const Time time : {BEFORE, PLAYING, AFTER}) {
    timeline->Clips.emplace_back().Time = time;
    timeline->Clips.back().ClipID = time == PLAYING ? 0 : -1;
  }
  return timeline;
}

class OwnValues : public testing::TestWithParam<Animated> {
 protected:
  OwnValues() {
    RegisterCoreClasses();
    RegisterSceneObjectClasses();
    RegisterDataControlClasses();
    RegisterMaterialControlClasses();
    RegisterMediaControlClasses();
    RegisterNodeControlClasses();
    scene->SubObject = GetParam().makeObject();
    EXPECT_EQ(ObjectIn(*scene).AddControl(PlayInAClip(GetParam().makeControl())), QV_S_OK);
  }

  static CTamor& ObjectIn(CNode& scene) { return dynamic_cast<CTamor&>(*scene.SubObject); }
  static float& ValueIn(CNode& scene) { return GetParam().valueOf(ObjectIn(scene)); }
  static float ValueAt(CNode& scene, Time time) {
    EXPECT_TRUE(EvaluateScene(scene, time).Ok());
    return ValueIn(scene);
  }
  float Stored() const { return ValueIn(*SaveAndLoad(scene.Get())); }

  const CPointer<CNode> scene = MakeObject<CNode>();
};

TEST_P(OwnValues, ReturnAtAnEarlierTime) {
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(ValueAt(*scene, BEFORE), OWN);
    EXPECT_EQ(ValueAt(*scene, PLAYING), SHOWN);
    EXPECT_EQ(ValueAt(*scene, AFTER), GetParam().left);
  }
}

TEST_P(OwnValues, AreStoredWhileAControlShowsOthers) {
  for (const Time time : {PLAYING, AFTER}) {
    const float shown = ValueAt(*scene, time);
    EXPECT_EQ(Stored(), OWN);
    EXPECT_EQ(ValueIn(*scene), shown) << "a save changes nothing";
  }
}

TEST_P(OwnValues, AreStoredWhileTheControlIsSwitchedOff) {
  CPointer<CNode> loaded = scene;
  for (int round = 0; round < 3; ++round) {
    CControl& control = *ObjectIn(*loaded).Controls;
    control.Active = true;
    EXPECT_EQ(ValueAt(*loaded, PLAYING), SHOWN);
    control.Active = false;
    EXPECT_EQ(ValueAt(*loaded, PLAYING), SHOWN) << "it leaves what it showed last";
    loaded = SaveAndLoad(loaded.Get());
    EXPECT_EQ(ValueIn(*loaded), OWN);
  }
}

TEST_P(OwnValues, AreWhatAHostSetsBetweenTwoFrames) {
  ValueAt(*scene, AFTER);
  ValueIn(*scene) = 0.5f;
  EXPECT_EQ(Stored(), 0.5f);
  EXPECT_EQ(ValueAt(*scene, AFTER), 0.5f);
  EXPECT_EQ(ValueAt(*scene, BEFORE), 0.5f);
  ValueAt(*scene, PLAYING);
  EXPECT_EQ(Stored(), 0.5f);
  EXPECT_EQ(ValueAt(*scene, BEFORE), 0.5f);
}

TEST_P(OwnValues, AreWhatIsShownOnceTheControlIsGone) {
  ValueAt(*scene, PLAYING);
  ObjectIn(*scene).Controls = nullptr;
  EXPECT_EQ(Stored(), SHOWN);
  EXPECT_EQ(ValueAt(*scene, BEFORE), SHOWN);
  EXPECT_EQ(Stored(), SHOWN);
  EXPECT_EQ(ObjectIn(*scene).AddControl(PlayInAClip(GetParam().makeControl())), QV_S_OK);
  ValueAt(*scene, PLAYING);
  EXPECT_EQ(ValueAt(*scene, BEFORE), SHOWN);
}

// A host saves a clone of a control before an edit. Those behind the control come back as copies, too.
TEST_P(OwnValues, OutliveTheUndoOfAnyOfTheControls) {
  CTamor& object = ObjectIn(*scene);
  ASSERT_EQ(object.InsertControlBefore(object.Controls, MakeObject<CDataClipControl>()), QV_S_OK);
  for (const bool last : {false, true, false, true}) {
    EXPECT_EQ(ValueAt(*scene, PLAYING), SHOWN);
    const CPointer<CControl> edited = last ? object.Controls->NextControl : object.Controls;
    const auto saved = CloneOf(*edited);
    ReleaseList released;
    ASSERT_EQ(saved->AssignTo(edited, released), QV_S_OK);
    EXPECT_EQ(Stored(), OWN);
  }
  EXPECT_EQ(ValueAt(*scene, PLAYING), SHOWN);
  const auto replacement = CloneOf(*object.Controls);
  object.Controls = nullptr;
  ASSERT_EQ(object.AddControl(replacement), QV_S_OK);
  EXPECT_EQ(ValueAt(*scene, PLAYING), SHOWN);
  EXPECT_EQ(Stored(), OWN);
  EXPECT_EQ(ValueAt(*scene, BEFORE), OWN);
}

TEST_P(OwnValues, StayAwayWhenALaterClipComes) {
  EXPECT_EQ(ValueAt(*scene, PLAYING), SHOWN);
  EXPECT_EQ(ValueAt(*scene, AFTER), GetParam().left);
  auto& timeline = dynamic_cast<CDataClipControl&>(*ObjectIn(*scene).Controls);
  timeline.Clips.emplace_back(timeline.Clips.back()).Time = 2 * AFTER;
  EXPECT_EQ(ValueAt(*scene, AFTER + 100), GetParam().left);
}

TEST_P(OwnValues, OfACopyAreWhatTheOriginalShows) {
  ValueAt(*scene, PLAYING);
  const CPointer<CTamor> original = &ObjectIn(*scene), assigned = GetParam().makeObject();
  ReleaseList released;
  ASSERT_EQ(original->AssignTo(assigned, released), QV_S_OK);
  const auto copy = CopyOf(*original);
  const auto idle = MakeObject<CDataClipControl>();
  ASSERT_EQ(copy->AddControl(idle), QV_S_OK);
  for (const auto& each : {copy, assigned}) {  // that one shares the original's controls
    scene->SubObject = each;
    EXPECT_EQ(Stored(), SHOWN);
    EXPECT_EQ(ValueAt(*scene, BEFORE), SHOWN);
  }
}

TEST_P(OwnValues, AreAssignedToAnObjectThatShowsOthers) {
  ValueAt(*scene, AFTER);
  const auto other = GetParam().makeObject();
  GetParam().valueOf(*other) = 0.5f;
  ReleaseList released;
  ASSERT_EQ(other->AssignTo(&ObjectIn(*scene), released), QV_S_OK);
  EXPECT_EQ(Stored(), 0.5f);
  EXPECT_EQ(ValueAt(*scene, BEFORE), 0.5f);
}

TEST_P(OwnValues, GoIntoAClone) {
  ValueAt(*scene, PLAYING);
  const auto clone = CloneOf(*scene);
  ObjectIn(*scene).Controls = nullptr;
  EXPECT_EQ(ValueIn(*clone), SHOWN);
  EXPECT_EQ(ValueIn(*SaveAndLoad(clone.Get())), OWN);
  EXPECT_EQ(ValueAt(*clone, BEFORE), OWN);
}

INSTANTIATE_TEST_SUITE_P(Of, OwnValues, testing::ValuesIn(ANIMATED),
                         [](const auto& animated) { return animated.param.name; });

// Its track plays it twice, the second time from 2000 on.
class OwnValuesOfAVideo : public testing::Test {
 protected:
  OwnValuesOfAVideo() {
    const auto track = MakeObject<CVideoTrack>();
    const auto plays = MakeObject<CVideoTrackControl>();
    plays->ClipKeys = {{{0}, 0}, {{2000}, 0}};
    scene->SubObject = track;
    video->Length = 2000;
    volume->VolumeKeys.emplace_back().Volume = SHOWN;
    EXPECT_TRUE(track->AddVideo(video).Ok() && track->AddControl(plays).Ok());
  }
  float VolumeAt(Time time) const {
    EXPECT_EQ(EvaluateScene(*scene, time), QV_S_OK);
    return video->Volume;
  }

  const CPointer<CNode> scene = MakeObject<CNode>();
  const CPointer<CVideo> video = MakeObject<CVideo>();
  const CPointer<CVideoControl> volume = MakeObject<CVideoControl>();
};

// Its own time begins again then, but the scene's goes on.
TEST_F(OwnValuesOfAVideo, StayAwayWhileItsTrackPlaysItAgain) {
  ASSERT_EQ(video->AddControl(PlayInAClip(volume)), QV_S_OK);
  for (const auto& [time, expected] : {std::pair{500, 1.f}, {1500, SHOWN}, {2500, SHOWN}})
    EXPECT_EQ(VolumeAt(time), expected) << time;
}

TEST_F(OwnValuesOfAVideo, AreWhatIsShownOnceTheControlIsGone) {
  ASSERT_EQ(video->AddControl(volume), QV_S_OK);
  EXPECT_EQ(VolumeAt(1000), SHOWN);
  video->Controls = nullptr;
  EXPECT_EQ(VolumeAt(0), SHOWN);
}

TEST_F(OwnValuesOfAVideo, ReturnOnceOneOfItsControlsIsGone) {
  const auto other = MakeObject<CVideoControl>();
  ASSERT_TRUE(video->AddControl(other).Ok() && video->AddControl(volume).Ok());
  EXPECT_EQ(VolumeAt(1000), SHOWN);
  other->NextControl = nullptr;
  EXPECT_EQ(VolumeAt(1100), 1);
}

}  // namespace
}  // namespace QV::Testing
