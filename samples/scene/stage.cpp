#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_control.h"
#include "engine/controls/material/material_layer_control.h"
#include "engine/controls/material/material_uv_control.h"
#include "engine/controls/media/anm_image_control.h"
#include "engine/controls/media/camera_control.h"
#include "engine/controls/media/environment_controls.h"
#include "engine/controls/media/light_control.h"
#include "engine/controls/media/light_range_controls.h"
#include "engine/controls/media/video_controls.h"
#include "engine/controls/transform/camera_keyframe_control.h"
#include "engine/core/pointer.h"
#include "engine/geometry/mirror_surface.h"
#include "engine/image/animated_image.h"
#include "engine/scene/cameras/camera.h"
#include "engine/scene/cameras/camera_switcher.h"
#include "engine/scene/cameras/camera_switcher_control.h"
#include "engine/scene/environment/image_light.h"
#include "engine/scene/environment/light.h"
#include "engine/scene/environment/post_effect.h"
#include "engine/scene/environment/scene.h"
#include "engine/scene/environment/sky.h"
#include "engine/scene/environment/terrain.h"
#include "engine/scene/environment/water.h"
#include "engine/scene/materials/combined_materials.h"
#include "engine/scene/materials/height_map_material.h"
#include "engine/scene/materials/image_layer.h"
#include "engine/scene/materials/standard_material.h"
#include "engine/scene/materials/textures.h"
#include "engine/scene/video/video.h"
#include "engine/scene/video/video_track.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

void AddCameras(CNode& stage) {
  auto& wide = AddChild<CCamera>(stage, u"Wide shot");
  Move(AddControl<CCameraKeyframeControl>(wide), END, {0, -80, 20}, {30, -60, 30}, 0.4f);
  auto& lens = AddControl<CCameraControl>(wide);
  AddKey(lens.FovKeys, 0).FrustumFov = 1;
  AddKey(lens.FovKeys, END).FrustumFov = 0.5f;
  AddKey(lens.DofKeys, 0).FocalDistance = 80;
  AddKey(lens.DofKeys, END).FocalDistance = 60;

  auto& close = AddChild<CCamera>(stage, u"Close-up", {5, -10, 4});
  const auto target = MakeObject<CCameraTarget>();
  Move(Place(*target, u"Point of interest"), END, {0, 0, 4}, {0, 5, 8});
  Check(close.SetCameraTarget(target));
  close.FreeMode = false;
  wide.EyeTarget = Vector::UNIT_Y;
  for (CCamera* camera : {&wide, &close}) {
    camera->EyeUp = Vector::UNIT_Z;
    camera->FrustumF = 200;
  }

  auto& switcher = AddHeld<CCameraSwitcher>(stage, u"Cuts");
  switcher.Mode = ECameraMode::CM_Switch;
  auto& cuts = AddControl<CCameraSwitcherControl>(switcher);
  AddKey(cuts.Keys, 0).Camera = &wide;
  AddKey(cuts.Keys, MIDDLE).Camera = &close;
}

void AddLights(CNode& stage) {
  auto& sun = AddChild<CDirectionalLight>(stage, u"Sun");
  Move(KeysOf(sun), END, {}, {}, 1, Vector::UNIT_Y);
  auto& dusk = AddControl<CLightControl>(sun);
  AddKey(dusk.ColorKeys, 0).Color = {1, 1, 1};
  AddKey(dusk.ColorKeys, END).Color = {1, 0.5f, 0.25f};

  auto& reach = AddControl<CPointLightControl>(AddChild<CPointLight>(stage, u"Lamp", {10, 0, 12}));
  AddKey(reach.Keys, 0).Range = 10;
  AddKey(reach.Keys, END).Range = 40;

  auto& cone = AddControl<CSpotLightControl>(AddChild<CSpotLight>(stage, u"Spot", {0, 0, 30}));
  for (const auto& [time, angle] : {std::pair(TIME_ZERO, 0.25f), {END, 1.0f}}) {
    auto& key = AddKey(cone.Keys, time);
    key.FalloffPhiTheta = {1, angle, angle / 2};
    key.Range = 50;
  }

  auto& surroundings = AddChild<CImageLight>(stage, u"Surroundings");
  surroundings.AttachedObject = MakePicture({0.5f, 0.5f, 1, 1});
  auto& fade = AddControl<CImageLightControl>(surroundings);
  for (const auto& [time, strength] : {std::pair(TIME_ZERO, 1.0f), {END, 0.25f}}) {
    auto& key = AddKey(fade.Keys, time);
    key.Active = true;
    key.Strength = strength;
  }
}

// A picture that blinks in two colours.
void AddBlinkingTexture(CTextureMap& texture) {
  const CPointer<CImage> shown = MakePicture({1, 0, 0, 1});
  texture.Image = shown;
  auto& control = AddControl<CAnmImageControl>(texture);
  control.TargetImage = shown;
  auto& frames = Put<CAnmImage>(control.AnmImage);
  for (const CColor& color : {CColor{1, 0, 0, 1}, CColor{0, 1, 0, 1}})
    Check(frames.AddFrame(MakePicture(color), 1, 50, 0, 0, 0, 0, 0));
}

void AddShirt(CStandardMaterial& shirt) {
  shirt.Name = u"Shirt";
  AddBlinkingTexture(Put<CTextureMap>(shirt.Texture[TT_Diffuse]));
  auto& scroll = AddControl<CMaterialUVControl>(shirt).GetKeys(TT_Diffuse);
  AddKey(scroll, 0);
  AddKey(scroll, END).Translate = {1, 0};

  auto& mix = AddControl<CMaterialLayerControl>(shirt);
  auto& blush = AddChannel<CMaterialAttributeControl>(mix);
  AddKey(blush.LightKeys, 0).Diffuse = {0, 0, 1};
  AddKey(blush.LightKeys, END).Diffuse = {1, 0, 0};
  AddKey(AddChannel<CMaterialAttributeControl>(mix).SelfKeys, 0).Opacity = 0.5f;
  mix.ShareTimes = {0, END};
  mix.ShareWeights = {{1, 0}, {0.5f, 0.5f}};
}

void AddGlass(CStandardMaterial& glass) {
  glass.Name = u"Glass";
  glass.Opacity = 0.25f;
  Put<CRefractionMap>(glass.Texture[TT_Refraction]);
  Put<CCubeMap>(glass.Texture[TT_Cube]);
  auto& scratches = Put<CBlendTex>(Put<CNormalBumpTex>(glass.Texture[TT_Bump]).BumpTexture);
  Put<CTextureMap>(scratches.Texture0).Image = MakePicture({0.5f, 0.5f, 0.5f, 1});
  scratches.Weight1 = 0;
}

// The film's own file doesn't come with the sample.
void AddScreen(CStandardMaterial& screen) {
  auto& track = Put<CVideoTrack>(Put<CVideoMap>(screen.Texture[TT_Glow]).VideoTrack);
  auto& film = Append<CVideo>(track.Videos);
  film.VideoPath = u"film.avi";
  film.LostVideo = true;
  auto& playing = AddControl<CVideoControl>(film);
  AddKey(playing.StateKeys, 0).PlayState = EPlayState::PS_Playing;
  AddKey(playing.StateKeys, MIDDLE).PlayState = EPlayState::PS_Paused;
  AddKey(playing.VolumeKeys, 0).Volume = 0.5f;
  auto& programme = AddControl<CVideoTrackControl>(track);
  AddKey(programme.ClipKeys, 0).VideoID = 0;
  AddKey(programme.VolumeKeys, 0).Volume = 0;
  AddKey(programme.VolumeKeys, END).Volume = 1;
}

void AddMaterials(CNode& scene, CNode& stage) {
  AddShirt(
      Append<CStandardMaterial>(Put<CMultiMaterial>(Find<CTriMesh>(scene, u"Body").SubObject).SubMaterials));

  auto& mirror = AddChild<CMirrorSurface>(stage, u"Mirror", {-10, 15, 0});
  MakeCard(mirror);
  auto& blend = Put<CBlendMaterial>(mirror.SubObject);
  blend.Blend = 0.5f;
  AddGlass(Put<CStandardMaterial>(blend.Material0));
  AddScreen(Put<CStandardMaterial>(blend.Material1));

  auto& old = AddToLibrary<CMaterialControl>(scene);
  old.SelfTimes = {0, 1000};
  old.Opacity = {1, 0};
  old.Opfall = old.SoftThresh = {0, 0};
}

void AddSurroundings(CNode& stage) {
  auto& settings = AddHeld<CScene>(stage, u"Settings");
  settings.AmbientColor = {0.25f, 0.25f, 0.25f};
  auto& bloom = AddControl<CHDRControl>(settings);
  for (const auto& [time, exposure] : {std::pair(TIME_ZERO, 1.0f), {END, 2.0f}}) {
    auto& key = AddKey(bloom.Keys, time);
    key.HDREnable = true;
    key.Exposure = exposure;
  }

  auto& sky = AddHeld<CSky>(stage, u"Sky");
  MakeSheet(Put<CTriMesh>(sky.SubObject), 2, 2);
  auto& water = AddHeld<CWater>(stage, u"Pond");
  water.WaterColor = {0, 0.25f, 0.5f};
  MakeSheet(Put<CTriMesh>(water.SubObject), 2, 2);
  auto& ground = AddHeld<CTerrain>(stage, u"Ground");
  Put<CHeightMapMaterial>(ground.SecondaryObject).MapObject1 = MakePicture({0.25f, 0.5f, 0, 1});

  auto& logo = AddChild<CImageLayer>(stage, u"Logo");
  logo.Image = MakePicture(CColor::WHITE);
  Move(KeysOf(logo), END, {-1, 0, 0}, {1, 0, 0});
  AddHeld<CPostEffect>(stage, u"Vignette").Variables.push_back({0, {1, 1, 1, 1}});
}

}  // namespace

void AddStage(CNode& scene) {
  auto& stage = AddChild(scene, u"Stage");
  AddCameras(stage);
  AddLights(stage);
  AddMaterials(scene, stage);
  AddSurroundings(stage);
}

}  // namespace QV::Sample
