/*
 * Feeds the material and UVW map controls hand-built bytes of each layout version, checks what
 * they convert these to and write back, and plays them on a material or map. Small helpers build
 * the common pieces: a fade of Opacity, a slide of U and a map with its control attached. The
 * expected values are worked out by hand from a few keys, mostly a quarter or half of the way
 * between them. Several tests apply the same time repeatedly, since an animated object must keep
 * its own values apart from those that a control wrote.
 */
#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_classes.h"
#include "engine/controls/material/material_control.h"
#include "engine/controls/material/material_layer_control.h"
#include "engine/controls/material/material_uv_control.h"
#include "engine/controls/material/uvw_map_controls.h"
#include "engine/core/core_classes.h"
#include "engine/core/spatial/uvw_map.h"
#include "tests/engine/controls/keyed.h"
#include "tests/engine/core/filler.h"

namespace QV::Testing {
namespace {

// The first value of a SelfKeys entry drives Opacity, which goes evenly from one number to the
// other within 1000. MakeFade(1, 0) thus gives 0.75 at 250.
CPointer<CMaterialAttributeControl> MakeFade(float from, float to) {
  auto control = MakeObject<CMaterialAttributeControl>();
  control->SelfKeys = {{At(0), from}, {At(1000), to}};
  return control;
}

TEST(MaterialAttributeControl, EasesEveryValueByTheLaterKey) {
  const TextureWeights weights{4, 8, 12, 16, 20, 24, 28, 32, 36, 40, 44, 48};
  // The three key lists follow each other: lights, self values, textures. Bytes(48) is a key of
  // twelve zero floats, so that every value at the later key is also the whole change.
  const Bytes level =
      Pack(2, 3, 2, TransitionKey(0), 1, 0, Bytes(48), TransitionKey(1000, TT_EASE_IN), 1, 0, Vector{4, 8, 0},
           Vector{0, 4, 8}, Vector{8, 0, 4}, 12.f, 16.f, 20.f, 2, TransitionKey(0), 1, 0, 1.f, 2.f, 3.f,
           TransitionKey(2000), 1, 0, 5.f, 10.f, 15.f, 2, TransitionKey(0), 1, 0, Bytes(48),
           TransitionKey(1000, TT_EASE_IN), 1, 0, weights);
  const auto control = LoadControl<CMaterialAttributeControl>(Pack(FamilyLevels(2), level));
  ASSERT_TRUE(control);
  EXPECT_TRUE(SavesAs(control, level));
  EXPECT_EQ(control->GetEndTime(), 2000);

  // Halfway to 1000 the later key's TT_EASE_IN gives a quarter: the light's 12 becomes 3 and the
  // last weight 48 becomes 12. The self values run evenly to 2000, so 500 is a quarter there too:
  // 1 + (5 - 1) / 4 = 2.
  const auto material = Animate<CStandardMaterial>(control, 500);  // the Frequency plays no part
  const CMaterialValues expected{{1, 2, 0}, {0, 1, 2}, {2, 0, 1}, 3, 4,
                                 5,         2,         4,         6, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}};
  EXPECT_EQ(CMaterialValues::Of(*material), expected);
  EXPECT_EQ(material->Opfall, 4);
  EXPECT_EQ(material->TextureWeight[TT_Cube], 12);
}

TEST(MaterialAttributeControl, LeavesWhatHasNoKeysAndHoldsItsValuesWhileInactive) {
  const auto control = MakeFade(1, 0);
  control->Active = false;
  const auto material = Animate<CStandardMaterial>(control, 250);
  CMaterialValues expected = CMaterialValues::Of(CStandardMaterial());
  EXPECT_EQ(CMaterialValues::Of(*material), expected) << "it has no values yet";

  control->Active = true;
  // Both flags are reset first, so the checks below show what playing alone does: the material
  // becomes invalid but does not count as modified.
  material->Validate();
  material->Modified = false;
  ASSERT_EQ(material->ApplyControls(250), QV_S_OK);
  expected.Opacity = 0.75f;
  EXPECT_EQ(CMaterialValues::Of(*material), expected);
  EXPECT_FALSE(material->IsValid());
  EXPECT_FALSE(material->Modified);

  control->Active = false;
  // An inactive control that already has values writes them again. The result is the held 0.75,
  // neither the 0 set here nor the 0.5 that the keys would give at 500.
  material->Opacity = 0;
  ASSERT_EQ(material->ApplyControls(500), QV_S_OK);
  EXPECT_EQ(material->Opacity, 0.75f);
}

TEST(MaterialAttributeControl, ConvertsOldLayouts) {
  const auto lists = [](const Bytes& shininess) {
    return Pack(List(25.f), List(Vector{1, 0, 0}), List(Vector{2, 0, 0}), List(Vector{3, 0, 0}), shininess,
                List(5.f), List(6.f), List(-12.5f, 14.6f), List(7.f, 0.f), List(8.f, 0.f), List(9.f, 0.f),
                List(40.f), List(TextureWeights{10}));
  };
  const auto load = [](const Bytes& level) {
    return LoadControl<CMaterialAttributeControl>(Pack(FamilyLevels(2), level));
  };
  const Bytes types = Pack(List(TT_STEP), List(TT_EASE_IN, TT_EASE_OUT), List(TT_EASE_IN_OUT));
  for (const int minor : {0, 1}) {
    const auto control = load(Pack(2, minor, lists(List(4.f)), minor ? types : Bytes()));
    ASSERT_TRUE(control);
    EXPECT_EQ(control->Frequency, 1);
    // Old times are divided by the stored Frequency of 2, which then becomes 1, and rounded away
    // from zero: 25 gives 12.5 and then 13, -12.5 gives -6.25 and then -7, 14.6 gives 7.3 and then
    // 8.
    EXPECT_EQ(TimesOf(control->LightKeys), std::vector{13});
    EXPECT_EQ(TimesOf(control->SelfKeys), (std::vector{-7, 8}));
    EXPECT_EQ(TimesOf(control->TextureKeys), std::vector{20});
    EXPECT_EQ(control->LightKeys[0].TransitionType, minor ? TT_STEP : TT_LINEAR);
    EXPECT_EQ(control->SelfKeys[1].TransitionType, minor ? TT_EASE_OUT : TT_LINEAR);
    EXPECT_EQ(control->TextureKeys[0].TransitionType, minor ? TT_EASE_IN_OUT : TT_LINEAR);
    // A time ahead of all keys takes the first key of each list, so every converted value can be
    // seen unblended.
    EXPECT_EQ(CMaterialValues::Of(*Animate<CStandardMaterial>(control, -100)),
              (CMaterialValues{{1, 0, 0}, {2, 0, 0}, {3, 0, 0}, 4, 5, 6, 7, 8, 9, {10}}));
  }
  // One time without its shininess makes the whole load fail.
  EXPECT_FALSE(load(Pack(2, 0, lists(List()))));
  // Minor version 2 already has keys with whole times, but these are still divided by the
  // Frequency: 15 gives 7.5 and then 8.
  EXPECT_EQ(TimesOf(load(Pack(2, 2, 0, 1, TransitionKey(15), 1, 0, Bytes(12), 0))->SelfKeys), std::vector{8});
}

TEST(MaterialUVControl, RepeatsAndHoldsAfterAStepKey) {
  // Six tracks are stored, one count each, and only the fourth has keys. A key holds two
  // translations, two scales and a rotation.
  const Bytes level =
      Pack(2, 5, 0, 0, 0, 3, TransitionKey(0), 1, 1, 0.f, 0.f, 1.f, 1.f, 0.f, TransitionKey(1000), 1, 1, 1.f,
           0.5f, 3.f, 1.f, 90.f, TransitionKey(2000), 1, 1, 9.f, 9.f, 9.f, 9.f, 9.f, 0, 0);
  const auto control = LoadControl<CMaterialUVControl>(Pack(DataLevels(2), level));
  ASSERT_TRUE(control);
  EXPECT_TRUE(SavesAs(control, level));
  control->Repeat = ERepeatType::RT_WRAP;
  // Here the Frequency does count: 1250 becomes 2500, which wraps around the length of 2000 to
  // 500. That is midway between the first two keys, so the angle is 45.
  const auto material = Animate<CStandardMaterial>(control, 1250);
  EXPECT_EQ(material->TexUvTranslate[TT_Bump], (CVector2{0.5f, 0.25f}));
  EXPECT_EQ(material->TexUvScale[TT_Bump], (CVector2{2, 1}));
  EXPECT_EQ(material->TexUvRotate[TT_Bump], 45);
  EXPECT_EQ(material->TexUvRotate[TT_Diffuse], 0);

  // A TT_STEP key holds on both sides. At 250, read as 500, the first key's 0 stays until the step
  // is reached. At 750, read as 1500, the step's 90 stays, where an even blend towards 9 would
  // give 49.5.
  control->GetKeys(TT_Bump)[1].TransitionType = TT_STEP;
  material->Modified = false;
  material->Validate();
  for (const auto& [time, angle] : {std::pair{250, 0}, {750, 90}}) {
    ASSERT_EQ(material->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(material->TexUvRotate[TT_Bump], angle);
  }
  EXPECT_FALSE(material->Modified);
  EXPECT_FALSE(material->IsValid());

  // With 60 as the rate, 20 moves to the nearest multiple of 1000 / 60, which is 16.67 and rounds
  // to 17. The key set for TT_Cube is found in the track of TT_Diffuse.
  ASSERT_EQ(control->SetKey(TT_Cube, {At(20), {1, 1}}, 60), QV_S_OK);
  EXPECT_EQ(TimesOf(control->GetKeys(TT_Diffuse)), std::vector{17});
}

TEST(MaterialUVControl, ConvertsOldLayouts) {
  const CUvData data{{0.25f, 0.5f}, {2, 4}};
  for (int minor = 0; minor <= 4; ++minor) {
    SCOPED_TRACE(minor);
    // The times are out of order on purpose. Loading sorts them, and 10 and 20 both end up at 17,
    // where the last entry wins, so two keys remain and the second carries data.
    const Bytes times = minor == 4 ? List(10, 0, 20) : List(10.f, 0.f, 20.f);
    const Bytes track = Pack(times, List(CUvData(), CUvData(), data));
    const Bytes types = List(TT_STEP, TT_STEP, TT_EASE_IN);
    // Bytes(32) stands for four empty tracks of two lists each ahead of TT_Glow. From minor
    // version 3 on, the types follow in lists of their own, four of them empty again.
    const auto control = LoadControl<CMaterialUVControl>(
        Pack(DataLevels(), 2, minor, Bytes(32), track, minor == 1 ? Bytes() : track,
             minor >= 3 ? Pack(Bytes(16), types, types) : Bytes()));
    ASSERT_TRUE(control);
    const auto& keys = control->GetKeys(TT_Glow);
    ASSERT_EQ(TimesOf(keys), (std::vector{0, 17}));
    // Minor version 0 has another meaning of the offset, converted to -offset * tiling: -(0.25 *
    // 2) = -0.5 and -(0.5 * 4) = -2.
    EXPECT_EQ(keys[1].Translate, (minor ? data.Offset : CVector2{-0.5f, -2}));
    EXPECT_EQ(keys[1].Scale, data.Tiling);
    EXPECT_EQ(keys[1].TransitionType, minor >= 3 ? TT_EASE_IN : TT_STEP);
    EXPECT_EQ(control->GetKeys(TT_DiffuseBlend).size(), minor >= 2 ? 2 : 0);
  }
  // A key level of minor version 0 ends after the scale, with no rotation to read. Bytes(20) holds
  // the zero counts of the other five tracks.
  const auto withoutRotate =
      LoadControl<CMaterialUVControl>(Pack(DataLevels(), 2, 5, 1, TransitionKey(5), 1, 0, data, Bytes(20)));
  ASSERT_TRUE(withoutRotate);
  EXPECT_EQ(withoutRotate->GetKeys(TT_Diffuse).at(0).Scale, data.Tiling);
}

TEST(MaterialLayerControl, BlendsByItsSharesAlsoAfterALoadAndAClone) {
  RegisterMaterialControlClasses();
  RegisterClass<CStandardMaterial>();
  const auto layer = MakeObject<CMaterialLayerControl>();
  ASSERT_EQ(layer->AddChannel(MakeFade(1, 1)), QV_S_OK);
  ASSERT_EQ(layer->AddChannel(MakeFade(0, 2)), QV_S_OK);
  const auto material = Animate<CStandardMaterial>(layer, 250);
  // Without shares the channels count evenly: (1 + 0.5) / 2 = 0.75.
  EXPECT_EQ(material->Opacity, 0.75f);

  layer->ShareTimes = {0, 1000};
  layer->ShareWeights = {{1, 0}, {0, 1}};
  PointerMap map;
  CPointer<CBase> clone;
  ASSERT_EQ(material->CloneWithMap(clone, map), QV_S_OK);
  const auto loaded = SaveAndLoad(material.Get());
  for (CStandardMaterial* same :
       {static_cast<CStandardMaterial*>(clone.Get()), loaded.Get(), material.Get()}) {
    ASSERT_TRUE(same);
    // The loaded material starts from 1 because its own Opacity was saved, not the animated 0.75.
    // The original comes last in the loop, so its 0.75 shows that playing the two copies did not
    // reach it.
    EXPECT_EQ(same->Opacity, same == loaded ? 1 : 0.75f) << "nothing is shared";
    ASSERT_EQ(same->ApplyControls(250), QV_S_OK);
    EXPECT_EQ(same->Opacity, 0.75f * 1 + 0.25f * 0.5f);
    EXPECT_EQ(same->TextureWeight[TT_Cube], 1);
  }
}

TEST(MaterialLayerControl, BearsMissingChannelsWeightsAndValues) {
  const auto layer = MakeObject<CMaterialLayerControl>();
  // A layer without channels still writes its sum, which equals a default CMaterialValues.
  EXPECT_EQ(CMaterialValues::Of(*Animate<CStandardMaterial>(layer, 0)), CMaterialValues());

  const auto idle = MakeFade(0, 0);
  idle->Active = false;
  ASSERT_EQ(layer->AddChannel(idle), QV_S_OK);
  ASSERT_EQ(layer->AddChannel(MakeFade(8, 8)), QV_S_OK);
  layer->ChannelList.emplace_back();
  layer->ShareTimes = {0, 1000};
  layer->ShareWeights = {{1}};
  const auto material = Animate<CStandardMaterial>(layer, 500);
  // Missing weights count as 0, so the first channel's share falls from 1 to 0 and is 0.5 at 500,
  // while the second, with its 8, gets none. The idle channel has no values of its own and passes
  // on the material's 1, hence 0.5.
  EXPECT_EQ(material->Opacity, 0.5f);
  ASSERT_EQ(material->ApplyControls(500), QV_S_OK);
  EXPECT_EQ(material->Opacity, 0.5f) << "the same time gives the same values";
}

TEST(MaterialLayerControl, DoesNotFeedOnItsOwnSum) {
  const auto halveOpacity = [] {
    const auto layer = MakeObject<CMaterialLayerControl>();
    const auto light = MakeObject<CMaterialAttributeControl>();
    // A channel with only a light key passes the Opacity it finds through. Averaged with a fade
    // that stays at 0, it gives half of that Opacity.
    light->LightKeys.resize(1);
    EXPECT_TRUE(layer->AddChannel(light).Ok() && layer->AddChannel(MakeFade(0, 0)).Ok());
    return layer;
  };
  const auto material = Animate<CStandardMaterial>(halveOpacity(), 0);
  const auto expectOpacity = [&](Time time, float opacity) {
    for (int again = 0; again < 3; ++again) {
      ASSERT_EQ(material->ApplyControls(time), QV_S_OK);
      EXPECT_EQ(material->Opacity, opacity) << again;
    }
  };
  expectOpacity(0, 0.5f);
  // An Opacity set from outside becomes the new value to start from: 0.75 / 2 = 0.375. Repeating
  // the time must not halve it again.
  material->Opacity = 0.75f;
  expectOpacity(0, 0.375f);
  ASSERT_EQ(material->AddControl(halveOpacity()), QV_S_OK);
  expectOpacity(0, 0.1875f);
  // The fade now runs ahead of both halving layers. At 1000 it gives 2, which becomes 1 and then
  // 0.5; at 500 it gives 1, which ends as 0.25.
  ASSERT_EQ(material->InsertControlBefore(material->Controls, MakeFade(0, 2)), QV_S_OK);
  expectOpacity(1000, 0.5f);
  expectOpacity(500, 0.25f);
}

TEST(MaterialLayerControl, ReadsEveryLayout) {
  RegisterMaterialControlClasses();
  const Bytes channel = MakeRecord("CMaterialAttributeControl", 7, Pack(FamilyLevels(), 2, 3, 0, 0, 0));
  for (const int minor : {0, 1, 2}) {
    // The channel is referred to by its record number 7, stored in 32 bits in minor version 0 and
    // in 64 bits later. Minor version 2 has whole times, and the older 99.5 is rounded to 100.
    const auto layer = LoadControl<CMaterialLayerControl>(
        Pack(FamilyLevels(), 2, minor, 1, List(0.5f), minor ? List(uint64_t{7}) : List(7),
             minor == 2 ? List(100) : List(99.5f)),
        channel);
    ASSERT_TRUE(layer && layer->GetChannel(0)) << minor;
    EXPECT_EQ(layer->ShareTimes, std::vector{100});
    EXPECT_EQ(layer->ShareWeights.at(0), std::vector{0.5f});
  }
}

TEST(MaterialControl, KeepsItsListsAndEndsTheChain) {
  const Bytes lists =
      Pack(List(250.5f), List(Vector{1, 0, 0}), List(Vector{2, 0, 0}), List(), List(3.f), List(4.f),
           List(5.f), List(300.f), List(6.f), List(7.f), List(8.f), List(400.f), List(TextureWeights{9}));
  const Bytes track = Pack(List(500.f), List(CUvData{{0.25f, 0.5f}, {2, 4}}));
  for (int minor = 0; minor <= 4; ++minor) {
    SCOPED_TRACE(minor);
    // Minor version 2 has one track fewer ahead of the opacity track, so 8 zero bytes come first
    // instead of 16.
    const Bytes level =
        Pack(2, minor, lists, minor >= 2 ? Pack(Bytes(minor == 2 ? 8 : 16), track, Bytes(24)) : Bytes());
    const auto control = LoadControl<CMaterialControl>(Pack(OldDataLevels(100), 2, 0, level));
    ASSERT_TRUE(control);
    // Only minor version 0 counts its times from the start of 100, which is taken off: 250.5
    // becomes 150.5.
    EXPECT_EQ(control->LightTimes, std::vector{minor ? 250.5f : 150.5f});
    EXPECT_EQ(control->TextureTimes, std::vector{minor ? 400.f : 300.f});
    EXPECT_EQ(control->SoftThresh, std::vector{8.f});
    const auto& data = control->UvTracks[CMaterialControl::UV_OPACITY].Data;
    ASSERT_EQ(data.size(), minor >= 2);
    for (const CUvData& uv : data)
      EXPECT_EQ(uv.Offset, (minor == 4 ? CVector2{0.25f, 0.5f} : CVector2{-0.5f, -2}));
    EXPECT_EQ(SavesAs(control, level), minor == 4);

    Filler filler;
    // The third colour list is empty although there is a time for it. This class loads that, and
    // describing its members must cope with the uneven lengths.
    control->DescribeMembers(filler);  // one of its lists is too short
    const auto material = MakeObject<CStandardMaterial>();
    ASSERT_EQ(material->AddControl(control), QV_S_OK);
    EXPECT_EQ(material->ApplyControls(0), QV_E_NOTSUPPORTED);
  }
}

// The first coordinate's U goes from 0 to 1 within a second.
CPointer<CUvwMapControl> MakeSlide() {
  // The data is grouped by time: two coordinates for time 0, then the same two for time 1000. A
  // type belongs to each time.
  auto control = MakeObject<CUvwMapControl>();
  control->UVWData = {{0, 0, 0}, {1, 1, 0}, {1, 0, 0}, {1, 1, 1}};
  control->UVWTime = {0, 1000};
  control->TransitionType = {TT_EASE_IN, TT_STEP};
  return control;
}

// The number of coordinates must match the control's data: MakeSlide has four entries over two
// times, so two.
CPointer<CUvwMap> MakeMap(CControl* control, size_t coordinates = 2) {
  auto map = MakeObject<CUvwMap>();
  EXPECT_EQ(map->UVW.Set(coordinates), QV_S_OK);
  EXPECT_EQ(map->AddControl(control), QV_S_OK);
  return map;
}

TEST(UvwMapControl, BlendsEvenlyOrHoldsAsTheEarlierKeySays) {
  const auto control = MakeSlide();
  const auto map = MakeMap(control);
  ASSERT_EQ(map->ApplyControls(250), QV_S_OK);
  // TT_EASE_IN has no curve here, so a quarter of the time gives 0.25. The later key's TT_STEP
  // does not matter, unlike in the material controls, where the later key sets the blend.
  EXPECT_EQ(map->UVW[0], (Vector{0.25f, 0, 0}));
  EXPECT_EQ(map->UVW[1], (Vector{1, 1, 0.25f}));

  control->TransitionType[0] = TT_STEP;
  for (const auto& [time, u] : {std::pair{999, 0}, {1000, 1}, {-5, 0}, {5000, 1}}) {
    ASSERT_EQ(map->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(map->UVW[0].x, u) << time;
  }
  ASSERT_EQ(map->UVW.Set(3), QV_S_OK);
  // Four entries over two times cannot fill three coordinates, so nothing is played.
  EXPECT_EQ(control->ApplyControls(1000), QV_S_FALSE);
  EXPECT_EQ(map->UVW[0], Vector());
}

TEST(UvwMapControl, ReadsEveryLayoutUnderBothNames) {
  RegisterMaterialControlClasses();
  // Major version 1 has no types and holds between keys. It and 2.0 count from the start of 2.6,
  // so 99.5 gives 96.9 and then 97; later versions only round to 100.
  const struct {
    int32_t major, minor;
    Bytes lists;
    Time time;
    ETransitionType type;
  } cases[] = {{1, 99, List(99.5f), 97, TT_STEP},
               {2, 0, List(99.5f), 97, TT_LINEAR},
               {2, 1, List(99.5f), 100, TT_LINEAR},
               {2, 2, Pack(List(99.5f), List(TT_EASE_IN)), 100, TT_EASE_IN},
               {2, 3, Pack(List(100), List(TT_EASE_IN)), 100, TT_EASE_IN}};
  for (const auto& [major, minor, lists, time, type] : cases) {
    const Bytes record =
        MakeRecord("CTriMeshUVWMapControl", 1,
                   Pack(OldDataLevels(2.6f), 2, 0, major, minor, List(Vector{1, 2, 3}), lists));
    const auto control =
        LoadRoot<CUvwMapControl>(MakeFile({}, {}, {}, (ByteWriter().Name("_Root") << record).bytes));
    ASSERT_TRUE(control) << minor;
    EXPECT_TRUE(SavesAs(control, Pack(2, 3, List(Vector{1, 2, 3}), List(time), List(type)))) << minor;
  }
  // A time with neither data nor a type is refused.
  EXPECT_FALSE(LoadControl<CUvwMapControl>(Pack(FamilyLevels(), 2, 3, 0, List(100), List())));
}

TEST(UvwMapClipControl, PlaysOneClipAndTellsItsPriority) {
  const auto control = MakeObject<CUvwMapClipControl>();
  ASSERT_EQ(control->AddSource(MakeSlide(), true), QV_S_OK);
  control->Clips.resize(2);
  control->Clips[0].Time = 500;
  control->Clips[0].ClipID = 0;
  control->Clips[0].Priority = 3;
  control->Clips[1].Time = 4000;  // names no source
  control->Frequency = 2;
  const auto map = MakeMap(control);
  EXPECT_EQ(control->ApplyControls(100), QV_S_FALSE);
  EXPECT_EQ(control->ApplyControls(2500), QV_S_FALSE);
  // 375 is read as 750, which is 250 into the clip that starts at 500. The two calls above land at
  // 200, ahead of all clips, and at 5000, in the clip without a source.
  ASSERT_EQ(control->ApplyControls(375), QV_S_OK);
  EXPECT_EQ(map->UVW[0].x, 0.25f);

  // At 400 the clip is playing and beats a lower priority with its own 3, answering 2. At 1000 it
  // has ended, at 1500 / 2 = 750, and answers 1; it then beats a best of priority 1 only if that
  // started earlier, and loses to priority 2.
  const struct {
    Time time;
    CControl::Activity before;
    int answer;
    Time start;
    float priority;
  } cases[] = {{100, {0, 0, -1}, 0, 0, -1},  {400, {0, 0, 1}, 2, 400, 3}, {400, {0, 0, 3}, 0, 0, 3},
               {1000, {0, 0, 1}, 1, 750, 1}, {1000, {0, 0, 2}, 0, 0, 2},  {1000, {750, 750, 1}, 0, 750, 1}};
  // Bound by value, since QueryLatestEvent writes into best and the cases are const.
  for (auto [time, best, answer, start, priority] : cases) {
    EXPECT_EQ(control->QueryLatestEvent(time, best), answer) << time;
    EXPECT_EQ(best.Start, start);
    EXPECT_EQ(best.Priority, priority);
  }
}

TEST(UvwMapClipControl, GivesTheMapBackAheadOfItsFirstClip) {
  RegisterCoreClasses();
  RegisterMaterialControlClasses();
  const auto control = MakeObject<CUvwMapClipControl>();
  ASSERT_EQ(control->AddSource(MakeSlide(), false), QV_S_OK);
  control->Clips.resize(2);
  control->Clips[0].Time = 500;
  control->Clips[0].ClipID = 0;
  control->Clips[1].Time = 4000;  // names no source
  const auto map = MakeMap(control);
  map->UVW[0].x = 5;
  // The map's own 5 returns whenever the time is ahead of the first clip, even by 1. At 4000 the
  // clip without a source leaves the last played 1 in place.
  for (const auto& [time, u] : {std::pair{1500, 1}, {0, 5}, {1500, 1}, {4000, 1}, {499, 5}}) {
    ASSERT_TRUE(map->ApplyControls(time).Ok());
    EXPECT_EQ(map->UVW[0].x, u) << time;
  }
  ASSERT_EQ(map->ApplyControls(1500), QV_S_OK);
  EXPECT_EQ(SaveAndLoad(map.Get())->UVW[0].x, 5);  // the map's own
  // Set while the clip's value is showing, so going back must keep this 7 and not bring back the
  // remembered 5.
  map->UVW[0].x = 7;
  ASSERT_EQ(map->ApplyControls(0), QV_S_OK);
  EXPECT_EQ(map->UVW[0].x, 7) << "set since";
}

TEST(UvwMapClipControl, ReadsEveryLayout) {
  RegisterMaterialControlClasses();
  const Bytes source = MakeRecord("CUvwMapControl", 7, Pack(FamilyLevels(), 2, 3, 0, 0, 0));
  const Bytes wide = List(uint64_t{7});
  const Bytes raw = Pack(List(99.5f), 1, 1.f, 0, 2, 10.f, 20.f, 200.f, 0.f, 0.f, 0);
  const Bytes versioned = Pack(List(99.5f), 1, 2, 0, 1.f, 0, 2, 10.f, 20.f, 200.f, 0.f, 0.f, false, 0, false);
  const Bytes key =
      Pack(1, TransitionKey(100), 1, 2, 200.f, 0, 2, 10, 20, 0, 1.f, false, 0.f, false, 0, 50.f, -1);
  // Indexed by minor version. The first has one time inside the clip, later ones list the times
  // apart, and from minor version 5 on a clip starts with a transition key. Only the last stores a
  // flag per source, which is otherwise 0.
  const Bytes layouts[] = {Pack(List(7), 1, 99.5f, 0, 2, 10.f, 20.f),
                           Pack(List(7), raw),
                           Pack(wide, raw),
                           Pack(wide, versioned),
                           Pack(wide, versioned),
                           Pack(wide, key),
                           Pack(wide, key, List(true))};
  for (int minor = 0; minor <= 6; ++minor) {
    SCOPED_TRACE(minor);
    const auto control =
        LoadControl<CUvwMapClipControl>(Pack(FamilyLevels(), 2, minor, layouts[minor]), source);
    ASSERT_TRUE(control && control->GetChannel(0));
    EXPECT_EQ(control->ControlStatic, std::vector<uint8_t>{minor == 6});
    // With the channels gone, each layout must write the same current bytes, times rounded to 100,
    // 10 and 20.
    ASSERT_EQ(control->RemoveAllChannels(), QV_S_OK);
    EXPECT_TRUE(SavesAs(control, Pack(2, 6, 0, key, 0)));
  }
}

TEST(MaterialControls, RefuseATargetOfAnotherClass) {
  const CPointer<CControl> controls[] = {MakeFade(0, 1), MakeObject<CMaterialUVControl>(),
                                         MakeObject<CMaterialLayerControl>(), MakeSlide()};
  for (CControl* control : controls) {
    // Without a target the answer is the same as for the CNode below, which accepts the control
    // and leaves the refusal to ApplyControls.
    EXPECT_EQ(control->ApplyControls(0), QV_E_INVALIDARG);
    const auto node = MakeObject<CNode>();
    ASSERT_EQ(node->AddControl(control), QV_S_OK);
    EXPECT_EQ(control->ApplyControls(0), QV_E_INVALIDARG);
  }
}

}  // namespace
}  // namespace QV::Testing
