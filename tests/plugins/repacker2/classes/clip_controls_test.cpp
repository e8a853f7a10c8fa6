/*
 * Checks the clip controls for particles and materials, which play other controls as their
 * sources. RangeTime and Entries go in pairs: the time at which an entry starts, and how it plays
 * its source. Most material tests use a fade whose opacity is a quarter of its time, so the
 * opacity found on the material tells at which local time the source was played. The tests go from
 * stored layouts over the arithmetic of loops to targets, damaged clips and the sharing of sources
 * between copies.
 */
#include "plugins/repacker2/classes/clip_controls.h"

#include <gtest/gtest.h>

#include <limits>

#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_layer_control.h"
#include "engine/controls/particle/particle_emit_control.h"
#include "plugins/repacker/engine_classes.h"
#include "tests/engine/controls/data/stored_controls.h"
#include "tests/engine/controls/particle/particle_system.h"
#include "tests/engine/data/golden_records.h"

namespace QV::Testing {
namespace {

// Its opacity is a quarter of its time, which ends at 4.
CPointer<CMaterialAttributeControl> MakeFade() {
  const auto fade = MakeObject<CMaterialAttributeControl>();
  // The first key keeps its defaults, so opacity goes from 0 at time 0 to 1 at time 4, and time 3
  // gives 0.75.
  fade->SelfKeys.resize(2);
  fade->SelfKeys[1].Time = 4;
  fade->SelfKeys[1].Opacity = 1;
  return fade;
}

// RangeTime and Entries must stay equally long: a clip with a time too many doesn't play. The
// source is shared with the caller, not cloned.
template <typename Clip, typename Source>
CPointer<Clip> MakeClip(const CPointer<Source>& source, Time start) {
  const auto clip = MakeObject<Clip>();
  clip->Sources = {source};
  clip->RangeTime = {start};
  clip->Entries = {ClipAt(0, 0)};
  return clip;
}

template <typename Clip, typename Source>
void ExpectLayouts(const Bytes& sourceLevel) {
  RegisterEngineClasses();
  const Bytes base =
      Pack(2, 1, NOWHERE, NOWHERE, NOWHERE, 2, 2, 0, 0.f, 1.f, 2.f, true, NOWHERE, NOWHERE, 2, 0, 2, 0);
  const auto load = [&](const Bytes& level) {
    return LoadControl<Clip>(Pack(base, level), MakeRecord(Source::Info.name, 5, Pack(base, sourceLevel)));
  };
  // Two references, of 64 bits in layouts 3 and 2 and of 32 in 1 and 0. Number 5 is the source's
  // record; the other finds no record and must load as null.
  const Bytes wide = Pack(2, uint64_t{5}, uint64_t{1} << 40), narrow = Pack(2, 5, 0);
  const Bytes head = Pack(1.5f, 0, 3, Floats(4, 7));
  const Bytes entry = Pack(head, 8.f, true, 2, true), raw = Pack(1, 0.5f, 1, head, 8.f, 0x700);
  const Bytes fromRaw = Pack(head, 0.f, false, 0, false);
  // Whatever its layout, a clip is saved in layout 3. The two nines come back as 2 and 0. From
  // layouts 2 and 1 the 8 and 0x700 after the head are dropped for zeros, and the entry from
  // layout 0 gets frequency 1 and one loop.
  const std::pair<Bytes, Bytes> cases[] = {{Pack(2, 3, wide, 1, 0.5f, 1, 9, 9, entry), entry},
                                           {Pack(2, 2, wide, raw), fromRaw},
                                           {Pack(2, 1, narrow, raw), fromRaw},
                                           {Pack(2, 0, narrow, 1, 0.25f, 0, 0, 4.f, 5.f),
                                            Pack(1.f, 0, 1, 4.f, 5.f, 200.f, 0.f, 0.f, false, 0, false)}};
  for (const auto& [level, saved] : cases) {
    const auto clip = load(level);
    ASSERT_TRUE(clip);
    ASSERT_EQ(clip->Sources.size(), 2u);
    EXPECT_TRUE(clip->Sources[0] && !clip->Sources[1]);
    // Without sources the expected bytes need no object numbers, just a count of 0.
    clip->Sources.clear();
    EXPECT_TRUE(SavesAs(clip, Pack(2, 3, 0, 1, 0.5f, 1, 2, 0, saved)));
  }
  EXPECT_TRUE(Outline::Of(*load(cases[0].first))
                  .starts_with(std::string(Clip::Info.name) +
                               " Member{LastIndex=0} CClip Member{#0{RangeTime=0.5 Frequency=1.5 BeginTime=4 "
                               "EndTime=5 Priority=7 Persist=yes Reverse=yes ClipID=0 LoopCount=3 "
                               "TransitionType=TT_EASE_OUT}} CControl"));
  EXPECT_FALSE(load(Pack(2, 4, 0, 0, 0)));
  // A count of -1 must be refused and not taken for four billion entries.
  EXPECT_FALSE(load(Pack(2, 3, 0, 0, -1)));
}

TEST(OlderClipControls, LoadEveryLayout) {
  ExpectLayouts<CParticleClipControl, CParticleEmitControl>(Pack(2, 0, 0, 0));
  ExpectLayouts<CMaterialClipControl, CMaterialClipControl>(Pack(2, 3, 0, 0, 0));
}

TEST(OlderClipControls, TrimLoopAndReverseTheirSources) {
  const auto fade = MakeFade();
  // The fade lasts 4. In the first row, time 0.25 is held at the begin of 0.5, and backward gives
  // 4 - 0.5 = 3.5. In the second, 7 is 3 into the second loop, and the end takes 1 off the length:
  // 2 * 4 - 1 = 7. In the last, padding makes a round of 8; time 5 at frequency 2 is 10, which is
  // 2 into the next round, and three rounds take 3 * 8 / 2 = 12.
  const struct {
    float frequency, begin, end, padding;
    uint32_t loops;
    Time time, forward, backward, length;
  } cases[] = {{1, 0.5f, 0, 0, 1, 0.25f, 0.5f, 3.5f, 4},
               {1, 0, 1, 0, 2, 7, 3, 1, 7},
               {1, 0, 0, 0, 0, 9, 1, 3, std::numeric_limits<float>::max()},
               {2, 0, 0, 4, 3, 5, 2, 6, 12}};
  for (const auto& [frequency, begin, end, padding, loops, time, forward, backward, length] : cases) {
    const auto clip = MakeClip<CMaterialClipControl>(fade, 10);
    ClipEntry& entry = clip->Entries[0];
    std::tie(entry.Frequency, entry.BeginTime, entry.EndTime, entry.Padding, entry.LoopCount) =
        std::tuple(frequency, begin, end, padding, loops);
    // The end counts from the clip's start at 10, while ClipLocalTime takes the time since the
    // entry began.
    EXPECT_EQ(clip->GetEndTime(), 10 + length);
    EXPECT_EQ(ClipLocalTime(time, entry, *fade), forward);
    entry.Reverse = true;
    EXPECT_EQ(ClipLocalTime(time, entry, *fade), backward);
  }
}

TEST(MaterialClipControl, PlaysIntoItsTargetAfterALoad) {
  RegisterEngineClasses();
  const auto clip = MakeClip<CMaterialClipControl>(MakeFade(), 10);
  clip->RangeTime.push_back(20);
  clip->Entries.push_back(ClipAt(0, 0));
  clip->Entries[1].Reverse = true;
  // The clip isn't on a material yet, so there is nothing to play into.
  EXPECT_EQ(clip->ApplyControls(11), QV_E_INVALIDARG);
  const auto first = MakeObject<CStandardMaterial>(), second = MakeObject<CStandardMaterial>();
  ASSERT_EQ(first->AddControl(clip), QV_S_OK);

  const auto material = SaveAndLoad(first.Get());
  // 9.9 is ahead of the first entry and changes nothing, while 9.995 is near enough to 10 to count
  // as its start. At 21 the reversed second entry is at 4 - 1 = 3, hence 0.75. Then 11 goes back
  // to the first entry.
  for (const auto& [time, opacity] :
       {std::pair(9.9f, first->Opacity), {9.995f, 0}, {21, 0.75f}, {11, 0.25f}}) {
    ASSERT_EQ(material->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(material->Opacity, opacity) << time;
  }
  const auto copy = CopyOf(*clip);  // which shares the sources
  // The shared source stays with the first material while the copy joins and leaves the second
  // one. It moves when the clip itself does.
  EXPECT_TRUE(second->AddControl(copy).Ok() && copy->SetTarget(nullptr).Ok());
  EXPECT_EQ(clip->Sources[0]->Object.Get(), first.Get());
  EXPECT_TRUE(clip->SetTarget(nullptr).Ok() && clip->SetTarget(second).Ok());
  EXPECT_EQ(clip->Sources[0]->Object.Get(), second.Get());

  clip->RangeTime.back() = std::numeric_limits<float>::max();
  EXPECT_EQ(SaveAndLoad(clip.Get())->RangeTime, clip->RangeTime);
}

TEST(MaterialClipControl, PlaysALookThatDoesNotChangeEndlessly) {
  const auto look = MakeFade();
  // A single key leaves the look without any length, and wrapping an endless loop's time by a
  // length of 0 would give NaN.
  look->SelfKeys.resize(1);
  look->SelfKeys[0].Opacity = 0.5f;
  for (const bool reverse : {false, true}) {
    const auto clip = MakeClip<CMaterialClipControl>(look, 10);
    clip->Entries[0].LoopCount = 0;
    clip->Entries[0].Reverse = reverse;
    const auto material = MakeObject<CStandardMaterial>();
    ASSERT_EQ(material->AddControl(clip), QV_S_OK);
    ASSERT_EQ(material->ApplyControls(20), QV_S_OK);
    EXPECT_EQ(material->Opacity, 0.5f);
  }
}

// After a fade-out, the time goes back.
TEST(MaterialClipControl, LeavesTheMaterialAloneAheadOfItsFirstEntry) {
  const auto material = MakeObject<CStandardMaterial>(), layered = MakeObject<CStandardMaterial>();
  ASSERT_EQ(material->AddControl(MakeClip<CMaterialClipControl>(MakeFade(), 10)), QV_S_OK);
  const auto layer = MakeObject<CMaterialLayerControl>();
  ASSERT_EQ(layer->AddChannel(MakeClip<CMaterialClipControl>(MakeFade(), 10)), QV_S_OK);
  ASSERT_EQ(layered->AddControl(layer), QV_S_OK);
  for (CStandardMaterial* one : {material.Get(), layered.Get()}) {
    ASSERT_EQ(one->ApplyControls(10), QV_S_OK);
    EXPECT_EQ(one->Opacity, 0);
    // Differs from the 0 that the clip wrote last, so that writing the old value again at time 5
    // would show.
    one->Opacity = 0.5f;
    ASSERT_EQ(one->ApplyControls(5), QV_S_OK);
    EXPECT_EQ(one->Opacity, 0.5f);
    ASSERT_EQ(one->ApplyControls(11), QV_S_OK);
    EXPECT_EQ(one->Opacity, 0.25f);
  }
}

TEST(MaterialClipControl, PlaysALayerThatDoesNotFeedOnItsSum) {
  const auto layer = MakeObject<CMaterialLayerControl>();
  ASSERT_EQ(layer->AddChannel(MakeFade()), QV_S_OK);
  ASSERT_EQ(layer->AddChannel(MakeObject<CMaterialAttributeControl>()), QV_S_OK);
  const auto material = MakeObject<CStandardMaterial>();
  ASSERT_EQ(material->AddControl(MakeClip<CMaterialClipControl>(layer, 0)), QV_S_OK);
  // The same time must give the same sum again. If the layer took its last result as an input, the
  // opacity would drift from round to round.
  for (int again = 0; again < 3; ++again) {
    ASSERT_EQ(material->ApplyControls(0), QV_S_OK);
    EXPECT_EQ(material->Opacity, 0.5f);
  }
}

TEST(MaterialClipControl, PassesOverWhatCannotPlay) {
  void (*const damages[])(CMaterialClipControl&) = {[](auto& clip) { clip.Entries[0].ClipID = -1; },
                                                    [](auto& clip) { clip.Sources[0] = nullptr; },
                                                    [](auto& clip) { clip.Entries.clear(); },
                                                    [](auto& clip) { clip.RangeTime.push_back(1); },
                                                    [](auto& clip) { clip.Sources[0]->Frequency = 0; },
                                                    [](auto& clip) { clip.Entries[0].Frequency = NAN; }};
  for (const auto damage : damages) {
    const auto clip = MakeClip<CMaterialClipControl>(MakeFade(), 0);
    const auto material = MakeObject<CStandardMaterial>();
    ASSERT_EQ(material->AddControl(clip), QV_S_OK);
    // There is one entry, so a remembered index of 7 has to be checked before it is used. The
    // damage comes after AddControl, which thus still sees a whole clip.
    clip->LastIndex = 7;
    damage(*clip);
    EXPECT_EQ(clip->ApplyControls(2), QV_S_FALSE);
    EXPECT_EQ(clip->GetEndTime(), 0);
  }
}

TEST(ParticleClipControl, LoopsItsSourceAndLeavesItAsItWas) {
  const auto schedule = MakeObject<CParticleEmitControl>();
  schedule->Times = {0, 4, 8};
  schedule->Emit = {{true}, {false}, {false}};
  schedule->Repeat = ERepeatType::RT_CYCLE;
  const auto clip = MakeClip<CParticleClipControl>(schedule, 100);
  clip->Entries[0].Frequency = 2;
  const auto system = MakeSystem(1, {clip});
  EXPECT_EQ(clip->ApplyControls(99), QV_S_FALSE);
  // The schedule is 8 long and emits up to 4. At frequency 2, time 105 is 10, or 2 in the second
  // loop, and emits; 107 is 6 and doesn't. Two loops end at 108, so 109 is silent although cycling
  // on would give 2 again. A count of 0 doesn't wrap: at 105 the time 10 lies past the schedule.
  for (const auto& [loops, time, emits] :
       {std::tuple(2u, 105.f, true), {2, 107, false}, {2, 109, false}, {0, 101, true}, {0, 105, false}}) {
    clip->Entries[0].LoopCount = loops;
    EXPECT_EQ(clip->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(system->IsEmitting, emits) << time;
    // However the clip treats the schedule while playing, its own repeat type must be there
    // afterwards.
    EXPECT_EQ(schedule->Repeat, ERepeatType::RT_CYCLE);
  }
}

TEST(OlderClipControls, GiveTheirTargetToASourceThatHasNone) {
  auto original = MakeObject<CStandardMaterial>();
  const auto other = MakeObject<CStandardMaterial>();
  const auto clip = MakeClip<CMaterialClipControl>(MakeFade(), 0), copy = CopyOf(*clip);
  ASSERT_EQ(original->AddControl(clip), QV_S_OK);
  ASSERT_EQ(other->AddControl(copy), QV_S_OK);
  EXPECT_EQ(other->ApplyControls(1), QV_S_OK);
  EXPECT_EQ(copy->Sources[0]->Object.Get(), original.Get());
  // With its material gone, the shared source has no target any more, so the copy's next round
  // gives it the copy's own: time 2 then shows as 0.5 on the other material.
  original = nullptr;
  EXPECT_EQ(other->ApplyControls(2), QV_S_OK);
  EXPECT_EQ(other->Opacity, 0.5f);

  ReleaseList released;
  // The copy now has a new source that never had a target, and must hand over its own once more.
  ASSERT_EQ(MakeClip<CMaterialClipControl>(MakeFade(), 0)->AssignTo(copy, released), QV_S_OK);
  EXPECT_EQ(other->ApplyControls(3), QV_S_OK);
  EXPECT_EQ(other->Opacity, 0.75f);
}

TEST(OlderClipControls, ShareTheirSourcesButWithAMaterialClone) {
  const auto particles = MakeClip<CParticleClipControl>(MakeObject<CParticleEmitControl>(), 0);
  EXPECT_EQ(CloneOf(*particles)->Sources[0].Get(), particles->Sources[0].Get());
  const auto clip = MakeClip<CMaterialClipControl>(MakeFade(), 0);
  const CMaterialDataControl* source = clip->Sources[0];
  EXPECT_NE(CloneOf(*clip)->Sources[0].Get(), source);
  CPointer<CBase> copy;
  ASSERT_EQ(clip->CreateCopy(copy), QV_S_OK);
  EXPECT_TRUE(copy->HasBelow(source));
  // The clip itself isn't in the set, hence false, but the search goes down into its sources and
  // marks the one that is.
  EXPECT_FALSE(clip->MarkIfInIdSet({source->KestID}));
  EXPECT_TRUE(source->Marked);

  ReleaseList released;
  const auto outer = MakeClip<CMaterialClipControl>(clip, 0);
  // The clip would become a source of itself, and playing it would never end.
  EXPECT_EQ(outer->AssignTo(clip, released), QV_E_INVALIDARG);
  EXPECT_EQ(clip->AssignTo(particles, released), QV_E_BADFORMAT);
  EXPECT_EQ(clip->AssignTo(outer, released), QV_S_OK);
  EXPECT_TRUE(outer->Sources[0].Get() == source && clip->Sources[0].Get() == source);
  // What the outer clip held before is handed to the list, which keeps it alive until the caller
  // lets go.
  ASSERT_EQ(released.size(), 1u);
  EXPECT_EQ(released[0].Object(), clip.Get());
}

}  // namespace
}  // namespace QV::Testing
