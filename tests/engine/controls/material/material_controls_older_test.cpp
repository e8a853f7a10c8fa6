/*
 * Compares the bytes that material and UVW map controls write with expected layouts, then loads
 * the controls again and plays them. Times keep their fractions here: 0.5 and 1000.5 are stored as
 * floats. The layer and clip controls are compared before they get a channel or source, so their
 * expected bytes begin with an empty channel list.
 */
#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_classes.h"
#include "engine/controls/material/material_layer_control.h"
#include "engine/controls/material/material_uv_control.h"
#include "engine/controls/material/uvw_map_controls.h"
#include "engine/core/spatial/uvw_map.h"
#include "tests/engine/controls/keyed.h"

namespace QV::Testing {
namespace {

TEST(OlderMaterialControls, WriteTheirOldLayoutsAndPlayAfterALoad) {
  RegisterMaterialControlClasses();
  RegisterClass<CStandardMaterial>();
  const auto fade = MakeObject<CMaterialAttributeControl>();
  fade->SelfKeys = {{At(0.5f), 0, 1, 2}, {At(1000.5f, TT_EASE_IN), 4, 5, 6}};
  fade->Frequency = 2;
  EXPECT_TRUE(SavesAs(fade, Pack(2, 1, Bytes(28), List(0.5f, 1000.5f), List(0.f, 4.f), List(1.f, 5.f),
                                 List(2.f, 6.f), Bytes(12), List(TT_LINEAR, TT_EASE_IN), 0)));

  const auto uv = MakeObject<CMaterialUVControl>();
  uv->GetKeys(TT_DiffuseBlend) = {{At(100), {1, 2}, {3, 4}}};
  EXPECT_TRUE(
      SavesAs(uv, Pack(2, 3, Bytes(40), List(100.f), 1, 1.f, 2.f, 3.f, 4.f, Bytes(20), List(TT_LINEAR))));

  const auto layer = MakeObject<CMaterialLayerControl>();
  layer->ShareTimes = {0.5f, 1000.5f};
  // One row of weights per time, with one weight per channel in it, so the channel added below
  // goes from no share to a full one.
  layer->ShareWeights = {{0}, {1}};
  EXPECT_TRUE(SavesAs(layer, Pack(2, 1, List(List(0.f), List(1.f)), 0, List(0.5f, 1000.5f))));
  layer->Frequency = fade->Frequency;
  ASSERT_EQ(layer->AddChannel(fade), QV_S_OK);

  const auto material = Animate<CStandardMaterial>(layer, 0);
  ASSERT_EQ(material->AddControl(uv), QV_S_OK);
  const auto loaded = SaveAndLoad(material.Get());
  ASSERT_TRUE(loaded);
  // With a Frequency of 2 in both controls, 250.25 is read as 500.5, midway between the keys. The
  // later key's TT_EASE_IN makes a quarter of that half, so the fade gives 4 * 0.25 = 1, and the
  // layer's share of 0.5 leaves 0.5.
  ASSERT_EQ(loaded->ApplyControls(250.25f), QV_S_OK);
  EXPECT_EQ(loaded->Opacity, 0.5f);
  EXPECT_EQ(loaded->TexUvTranslate[TT_DiffuseBlend], (CVector2{1, 2}));
}

TEST(OlderUvwMapControls, ReadClipsWithWholeTimes) {
  const Bytes base = Pack(2, 1, Bytes(24), 2, 2, 0, 0.f, 1.f, 1.f, true, Bytes(16), 2, 0, 2, 0);
  // This clip version stores 10, 20 and 30 as integers, although the clip's start beside it is the
  // float 0.5.
  const Bytes clip = Pack(2, 2, 1.f, 0, 1, 10, 20, 200.f, 0.f, 30, false, 0, false, 0.f, 0, 50.f);
  const auto control = LoadControl<CUvwMapClipControl>(Pack(base, 2, 4, 0, List(0.5f), 1, clip));
  ASSERT_TRUE(control);
  const CClipKey& key = control->Clips.at(0);
  EXPECT_EQ(std::tuple(key.BeginTime, key.EndTime, key.Padding), std::tuple(10, 20, 30));
}

TEST(OlderUvwMapControls, WriteTheirOldLayoutsAndPlayAfterALoad) {
  RegisterMaterialControlClasses();
  const auto slide = MakeObject<CUvwMapControl>();
  slide->UVWData = {{0, 0, 0}, {1, 0, 0}};
  slide->UVWTime = {0, 1000};
  // The slide has no TransitionType, yet one zero per time is written.
  EXPECT_TRUE(SavesAs(slide, Pack(2, 2, List(Vector(), Vector{1, 0, 0}), List(0.f, 1000.f), List(0, 0))));

  const auto clips = MakeObject<CUvwMapClipControl>();
  clips->Clips.emplace_back().Time = 100.5f;
  clips->Clips[0].ClipID = 0;
  EXPECT_TRUE(SavesAs(
      clips, Pack(2, 4, 0, List(100.5f), 1, 2, 0, 1.f, 0, 1, 0.f, 0.f, 200.f, 0.f, 0.f, false, 0, false)));
  ASSERT_EQ(clips->AddSource(slide, false), QV_S_OK);

  const auto map = MakeObject<CUvwMap>();
  ASSERT_EQ(map->UVW.Set(1), QV_S_OK);
  ASSERT_EQ(map->AddControl(SaveAndLoad(clips.Get())), QV_S_OK);
  // 350.5 is 250 after the clip's start at 100.5, a quarter of the slide's 1000, hence 0.25. It
  // also proves that the source came through the load.
  ASSERT_EQ(map->ApplyControls(350.5f), QV_S_OK);
  EXPECT_EQ(map->UVW[0].x, 0.25f);
}

}  // namespace
}  // namespace QV::Testing
