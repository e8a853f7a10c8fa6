/*
 * Builds scenes whose controls change plain values: lights, cameras, materials, texture maps,
 * videos and drawing styles. Each builder adds its objects and hands Animate a lambda that makes
 * one new control per call, which Animate may put below clips, selectors or switchers. Where a
 * control has several lists of keys, most go through FillAny, so with `goesOn` a list may stay
 * empty and its value carry over from an earlier control. The lambdas hold the dice by reference
 * and run only while the scene is being built.
 */
#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_layer_control.h"
#include "engine/controls/material/material_uv_control.h"
#include "engine/controls/material/uvw_map_controls.h"
#include "engine/controls/media/camera_control.h"
#include "engine/controls/media/environment_controls.h"
#include "engine/controls/media/light_control.h"
#include "engine/controls/media/light_range_controls.h"
#include "engine/controls/media/video_controls.h"
#include "engine/controls/node/post_effect_control.h"
#include "engine/controls/style/color_controls.h"
#include "engine/controls/style/fill_transform_controls.h"
#include "engine/controls/style/shape_morph_controls.h"
#include "engine/core/spatial/uvw_map.h"
#include "engine/scene/cameras/camera.h"
#include "engine/scene/cameras/camera_switcher.h"
#include "engine/scene/cameras/camera_switcher_control.h"
#include "engine/scene/environment/image_light.h"
#include "engine/scene/environment/post_effect.h"
#include "engine/scene/environment/scene.h"
#include "engine/scene/materials/standard_material.h"
#include "engine/scene/shapes/group_shape.h"
#include "engine/scene/video/video.h"
#include "engine/scene/video/video_track.h"
#include "tests/system/random/random_scenes.h"

namespace QV::Testing {
namespace {

// Serves gradient and bitmap fills, whose keys have the same members. The scale is 1 in every key,
// so that only rotation and translation vary.
template <typename T>
void AddPatternControl(CTamor& style, Dice& dice) {
  dice.Animate(style, [&] {
    return dice.Keyed<T>([&](auto& key) {
      key.Rotation = dice.Turn();
      key.Translation = dice.Vector();
      key.Scale = Sample::Vector::ONE;
    });
  });
}

// For clips: one that isn't Active has what the clip before has left.
auto Playing(auto makeControl) {
  // The maker is captured by copy, so the wrapper doesn't depend on the parameter after Playing
  // returns. Active is set after the control is made, so the dice have rolled just as often as
  // without the wrapper.
  return [=] {
    const auto control = makeControl();
    control->Active = true;
    return control;
  };
}

}  // namespace

void AddLights(CNode& scene, Dice& dice) {
  auto& lamp = Sample::AddChild<CPointLight>(scene, u"Lamp");
  dice.Animate(lamp, [&] {
    const auto control = dice.Control<CLightControl>();
    // Both lists are rolled for separately, so with `goesOn` a control may have colours,
    // multipliers, both or neither.
    dice.FillAny(control->ColorKeys, [&](auto& key) { key.Color = dice.Vector(); });
    dice.FillAny(control->MultiplierKeys, [&](auto& key) { key.Multiplier = dice.Share(); });
    return control;
  });
  // A second group of controls on the same lamp, for its range. Keyed gives each of them at least
  // one key, whatever `goesOn` says.
  dice.Animate(lamp,
               [&] { return dice.Keyed<CPointLightControl>([&](auto& key) { key.Range = dice.Share(); }); });
  dice.Animate(Sample::AddChild<CSpotLight>(scene, u"Spot"), [&] {
    return dice.Keyed<CSpotLightControl>([&](auto& key) {
      key.Range = dice.Share();
      key.FalloffPhiTheta = dice.Vector();
    });
  });
  dice.Animate(Sample::AddChild<CImageLight>(scene, u"Surroundings"), [&] {
    return dice.Keyed<CImageLightControl>([&](auto& key) {
      // This switches the light on the timeline; it is apart from the Active of the control, which
      // Control has rolled.
      key.Active = dice.OneIn(2);
      key.Strength = dice.Share();
    });
  });
}

void AddCameras(CNode& scene, Dice& dice) {
  auto& camera = Sample::AddChild<CCamera>(scene, u"Camera");
  dice.Animate(camera, [&] {
    const auto control = dice.Control<CCameraControl>();
    dice.FillAny(control->FovKeys, [&](auto& key) { key.FrustumFov = dice.Share(); });
    dice.FillAny(control->DofKeys, [&](auto& key) { key.FocalDistance = dice.Share(); });
    dice.FillAny(control->ViewVolKeys, [&](auto& key) { key.VolumeLeft = dice.Number(); });
    return control;
  });
  if constexpr (!OLDER_REVISION) {
    auto& switcher = Sample::AddHeld<CCameraSwitcher>(scene, u"Cuts");
    switcher.Mode = ECameraMode::CM_Switch;
    Sample::Check(switcher.AddControl(dice.Keyed<CCameraSwitcherControl>([&](auto& key) {
      // About half of the keys name the camera, and the others leave the link as a new key has it.
      if (dice.OneIn(2)) key.Camera = &camera;
    })));
  }
  auto& effect = Sample::AddHeld<CPostEffect>(scene, u"Effect");
  // Two variables, to go with the two rows that each control below gets.
  effect.Variables.resize(2);
  dice.Animate(effect, [&] {
    const auto control = dice.Control<CPostEffectControl>();
    control->Rows.resize(2);
    for (auto& row : control->Rows)
      dice.FillAny(row.Keys, [&](auto& key) { key.afData = {dice.Share(), dice.Share()}; });
    return control;
  });
  dice.Animate(Sample::AddHeld<CScene>(scene, u"Settings"), [&] {
    return dice.Keyed<CHDRControl>([&](auto& key) {
      key.HDREnable = dice.OneIn(2);
      key.Exposure = dice.Share();
    });
  });
}

void AddMaterial(CNode& scene, Dice& dice) {
  // Makes the innermost controls of the material, used below three times: by themselves, inside
  // layers that Animate arranges and inside a layer control added directly.
  const auto makeAttributes = [&] {
    const auto control = dice.Control<CMaterialAttributeControl>();
    dice.FillAny(control->LightKeys, [&](auto& key) { key.Diffuse = dice.Vector(); });
    dice.FillAny(control->SelfKeys, [&](auto& key) { key.Opacity = dice.Share(); });
    dice.FillAny(control->TextureKeys, [&](auto& key) { key.Weights[0] = dice.Share(); });
    return control;
  };
  auto& material = Sample::AddHeld<CStandardMaterial>(scene, u"Material");
  dice.Animate(material, makeAttributes);
  const auto makeLayers = [&](auto makeChannel) {
    const auto layers = dice.Channels<CMaterialLayerControl>(makeChannel);
    // Without ShareTimes the loop adds no weights. With them there is one row for each time, and
    // each row has two weights, as many as Channels makes channels.
    if (dice.OneIn(2)) layers->ShareTimes = {200, 700};
    for (size_t i = 0; i < layers->ShareTimes.size(); ++i)
      layers->ShareWeights.push_back({dice.Share(), dice.Share()});
    return layers;
  };
  // Arrange sees to the Active of what it puts below clips itself, but it doesn't reach the
  // channels inside these layers, so Playing does that. The layers on the next line have no clips
  // above them and take the controls as rolled.
  if (dice.OneIn(2)) dice.Animate(material, [&] { return makeLayers(Playing(makeAttributes)); });
  if (dice.OneIn(2)) Sample::Check(material.AddControl(makeLayers(makeAttributes)));
  dice.Animate(material, [&] {
    const auto control = dice.Control<CMaterialUVControl>();
    // GetKeys gives the list of one texture type to be filled in place, so the two types have keys
    // at times of their own.
    for (const ETextureType type : {TT_Diffuse, TT_Bump})
      dice.FillAny(control->GetKeys(type), [&](auto& key) { key.Translate = {dice.Share(), dice.Share()}; });
    return control;
  });
}

void AddMaterialAndTextureMap(CNode& scene, Dice& dice) {
  AddMaterial(scene, dice);
  CTriMeshData& data = Sample::MakeSheet(Sample::AddChild<CTriMesh>(scene, u"Mesh"), 2, 2);
  const auto map = MakeObject<CUvwMap>();
  // Starting from the positions gives the map one coordinate for each vertex.
  map->UVW = data.XYZ;
  Sample::Check(data.AddUvwMap(map));
  const auto makeMap = [&] {
    const auto control = dice.Control<CUvwMapControl>();
    control->UVWTime = {200, 700};
    for (size_t i = 0; i < 2; ++i)
      control->TransitionType.push_back(static_cast<ETransitionType>(dice.Below(6)));
    // A whole set of coordinates for each of the two times: a mesh with 4 vertices needs 8
    // entries.
    for (size_t i = 0; i < 2 * data.XYZ.size(); ++i) control->UVWData.push_back(dice.Vector());
    return control;
  };
  dice.Animate(*map, makeMap);
  // Clips doesn't touch the Active of its sources, so they are wrapped here.
  if (dice.OneIn(2)) Sample::Check(map->AddControl(dice.Clips<CUvwMapClipControl>(Playing(makeMap))));
}

void AddVideos(CNode& scene, Dice& dice) {
  auto& track = Sample::AddHeld<CVideoTrack>(scene, u"Track");
  for (int i = 0; i < 2; ++i) {
    auto& film = Sample::Append<CVideo>(track.Videos);
    film.LostVideo = true;
    // Each film has controls for its own state and volume, apart from those of the track.
    dice.Animate(film, [&] {
      const auto control = dice.Control<CVideoControl>();
      dice.FillAny(control->StateKeys,
                   [&](auto& key) { key.PlayState = static_cast<EPlayState>(dice.Below(3)); });
      dice.FillAny(control->VolumeKeys, [&](auto& key) { key.Volume = dice.Share(); });
      return control;
    });
  }
  dice.Animate(track, [&] {
    const auto control = dice.Control<CVideoTrackControl>();
    // VideoID is -1, 0 or 1; the track has films 0 and 1, so -1 picks neither. Both lists use Fill
    // and so have keys even with `goesOn`.
    dice.Fill(control->ClipKeys, [&](auto& key) { key.VideoID = static_cast<int32_t>(dice.Below(3)) - 1; });
    dice.Fill(control->VolumeKeys, [&](auto& key) { key.Volume = dice.Share(); });
    return control;
  });
}

// All controls here come from Keyed, so `goesOn` changes only how Animate arranges them, not
// whether they have keys.
void AddStyles(CNode& scene, Dice& dice) {
  auto& group = Sample::AddChild<CGroupShape>(scene, u"Drawing");
  auto& shape = Sample::Append<CShape>(group.Shapes);
  dice.Animate(Sample::Append<CLineStyle>(shape.LineStyles), [&] {
    return dice.Keyed<CLineStyleControl>([&](auto& key) {
      key.Width = dice.Share();
      key.Opacity = dice.Share();
    });
  });
  dice.Animate(Sample::Append<CFillStyle>(shape.FillStyles),
               [&] { return dice.Keyed<CFillStyleControl>([&](auto& key) { key.Opacity = dice.Share(); }); });

  auto& gradient = Sample::Append<CGradientFillStyle>(shape.FillStyles);
  gradient.GradientRecs = {{0, {0, 0, 0, 1}}, {0.5f, CColor::WHITE}};
  dice.Animate(gradient, [&] {
    const auto control = dice.Keyed<CGradientMorphControl>([&](auto& key) { key.Weight = dice.Share(); });
    // One offset for each of the two GradientRecs; the keys only vary the weight they get.
    control->Offsets = {{0, {1, 0, 0, 0}}, {0.5f, CColor::CLEAR}};
    return control;
  });
  // The gradient now has two groups of controls, one for its colours and one for its placement.
  AddPatternControl<CGradientFillStyleControl>(gradient, dice);
  AddPatternControl<CBitmapFillStyleControl>(Sample::Append<CBitmapFillStyle>(shape.FillStyles), dice);

  auto& edge = Sample::Append<CEdge>(shape.Edges);
  edge.Curves = {{{0.5f, 1}, {1, 0.5f}}, {{0.5f, 0.25f}, {0, 0.5f}}};
  edge.FillStyleID0 = edge.LineStyleID = 1;
  dice.Animate(edge, [&] {
    const auto control = dice.Keyed<CEdgeMorphControl>([&](auto& key) { key.Weight = dice.Share(); });
    // One entry for each of the two Curves, in the same order. The first is left at its defaults,
    // so only the second curve has an offset, at its first point.
    control->Offsets = {{}, {{0, -0.25f}, {}}};
    return control;
  });
  const auto instance = MakeObject<CShapeInstance>();
  Sample::Place(*instance, u"Instance");
  Sample::Check(group.AddShapeInstance(instance));
}

}  // namespace QV::Testing
