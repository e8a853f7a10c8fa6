/*
 * Checks the controls that choose among others or mix them: clips played in turn, a switcher led
 * by keys, a selector led by priority and a layer led by weights. A shared scene puts such a list
 * on a node and has two moves at hand whose x values lie 100 apart, so one number tells which was
 * shown, at what time and how far a blend had gone. Updating the node drives the list, which takes
 * its result from its channels. One scene is often read at several times in a row, so what a list
 * remembers between updates is tested too. The loading tests write old layouts by hand.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/controls/transform/active_starts.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/rts_selector_control.h"
#include "engine/controls/transform/rts_switcher_control.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using enum ETransitionType;

// A node that is moved by a list control over two others: one goes from 0 to 10, the other from 100 to 110.
template <typename List>
struct ListOnNode {
  const CPointer<CNode> node = MakeObject<CNode>();
  const CPointer<List> list = MakeObject<List>();
  // Both gain 10 in 1000, so 105 reads as b at 500.
  const CPointer<CKeyframeControl> a = MakeMove({{0, 0}, {1000, 10}}), b = MakeMove({{0, 100}, {1000, 110}});

  // The moves aren't added yet, as the lists take them in different ways and some tests need an
  // empty list first.
  ListOnNode() { EXPECT_EQ(node->AddControl(list), QV_S_OK); }

  // The node has no parent, so its local and world places must agree after an update.
  float XAt(Time time) {
    EXPECT_EQ(node->UpdateControls(time), QV_S_OK);
    EXPECT_EQ(node->Local.Translate.x, node->WorldMatrix.Translation().x);
    return node->Local.Translate.x;
  }
};

struct ClipsOnNode : ListOnNode<CRTSClipControl> {
  ClipsOnNode() {
    EXPECT_EQ(list->AddSource(a, false), QV_S_OK);
    EXPECT_EQ(list->AddSource(b, false), QV_S_OK);
  }
  // source is an index in the order of AddSource, 0 for a and 1 for b. The reference points into
  // the clips and may dangle after the next AddClip, so it has to be used at once.
  CClipKey& AddClip(Time time, int32_t source) {
    CClipKey& clip = list->Clips.emplace_back();
    clip.Time = time;
    clip.ClipID = source;
    return clip;
  }
};

TEST(ClipControl, PlaysItsClipsAndBlendsAheadToTheNext) {
  ClipsOnNode scene;
  EXPECT_EQ(scene.list->UpdateControls(0), QV_S_FALSE);
  scene.AddClip(0, 0);
  scene.AddClip(1000, 1);
  // The blend fills the last 200 before the next clip. At 800 it has only begun; at 900 it is
  // halfway from a's 9 to the 100 that b starts with, which makes 54.5. Before the first clip its
  // beginning is shown, and after the last one its end is held.
  const std::pair<Time, float> cases[] = {{-500, 0},   {700, 7},    {800, 8},   {900, 9 + (100 - 9) / 2.f},
                                          {1000, 100}, {1500, 105}, {9000, 110}};
  for (const auto& [time, x] : cases) EXPECT_FLOAT_EQ(scene.XAt(time), x) << time;

  scene.list->Clips[0].Time = 900;  // the clips are nearer than the range
  // The blend is squeezed into the 100 between the clips. At 950 half of it is done, and a, only
  // 50 into its clip, is at 0.5, so x is 50.25.
  EXPECT_FLOAT_EQ(scene.XAt(950), 0.5f + (100 - 0.5f) / 2);
  scene.list->Clips[0].ClipID = 7;  // no source: the slave mode
  // There is no blend towards b either, or x would be a share of 100.
  EXPECT_FLOAT_EQ(scene.XAt(950), 0);
}

TEST(ClipControl, EndsAPassWithTheSourcesEndWhateverThatRepeats) {
  for (const ERepeatType repeat : {ERepeatType::RT_CLAMP, ERepeatType::RT_WRAP, ERepeatType::RT_CYCLE}) {
    ClipsOnNode scene;
    scene.a->Repeat = repeat;
    // Two passes fill 0 to 2000. The end of each has to give 10, not the 0 of a new pass, and 10
    // is then held until 5000. The reversed clip starts there with the source's end and reaches 0
    // at 6000.
    scene.AddClip(0, 0).LoopCount = 2;
    scene.AddClip(5000, 0).Reverse = true;
    for (const auto& [time, x] :
         {std::pair{1000, 10.f}, {1100, 1.f}, {2000, 10.f}, {3000, 10.f}, {5000, 10.f}, {6000, 0.f}})
      EXPECT_NEAR(scene.XAt(time), x, 1e-4f) << time;
    // Whatever the clips do to play the source their way, its own setting has to be the same
    // afterwards.
    EXPECT_EQ(scene.a->Repeat, repeat);
  }
}

TEST(ClipControl, GoesBackToAClipThatHasSomethingToShow) {
  class CLateControl : public Stored<CLateControl, CKeyframeControl, "CLateControl", 1, 0> {
   public:
    // Has nothing to show before 500, although its clip begins at 100.
    bool IsDefinedAt(Time time) const override { return time >= 500; }
  };
  ClipsOnNode scene;
  const auto late = MakeObject<CLateControl>();
  late->RtsKeys.resize(1);
  late->RtsKeys[0].Translate.x = -1;
  ASSERT_EQ(scene.list->AddSource(late, false), QV_S_OK);
  scene.AddClip(0, 0);
  // The source 2 is late, added after a and b. A LoopCount of 0 repeats without end.
  scene.AddClip(100, 2).LoopCount = 0;
  late->RtsKeys[0].Time = 1000;
  // The second clip has begun, but its source isn't defined yet, so the first one goes on and a
  // gives 4. By 700 the late source is defined and its single key gives -1.
  EXPECT_FLOAT_EQ(scene.XAt(400), 4);
  EXPECT_FLOAT_EQ(scene.XAt(700), -1);
}

TEST(ClipControl, MovesTheStickyRangeToItsOwnTime) {
  ClipsOnNode scene;
  scene.a->StickyKeys.resize(1);
  scene.a->StickyKeys[0].Enable = true;
  scene.AddClip(500, 0);
  scene.AddClip(5000, 1);
  // Called only for its effect on the node. The sticky key stands at the start of the source, so
  // its range begins with the clip at 500; it lasts until the next clip at 5000, not just for the
  // 1000 that the source is long.
  scene.XAt(600);
  EXPECT_TRUE(scene.node->Sticky.Enable);
  EXPECT_EQ(scene.node->Sticky.Start, 500);
  EXPECT_EQ(scene.node->Sticky.End, 5000);
}

TEST(ClipControl, LoadsOldLayouts) {
  const Bytes records =
      (ByteWriter() << MakeRecord("CKeyframeControl", 9,
                                  (ByteWriter() << TransformLevels() << 3 << 0 << 0 << 0).bytes))
          .bytes;
  // The source is stored as a record with its class name, and loading can create it only if that
  // name is registered.
  GetClassFactoryMap().Register("CKeyframeControl", &CreateObject<CKeyframeControl>);
  for (const int minor : {0, 1, 2, 3, 4, 5, 6}) {
    ByteWriter levels;
    levels << TransformLevels() << 2 << minor << 2;  // the same source for both clips
    // The ids grow from 32 to 64 bits with 2.03.
    if (minor < 3) levels << 9 << 9;
    else levels << uint64_t{9} << uint64_t{9};
    if (minor == 6) {
      levels << 2 << false << true << 2;
      for (const int id : {0, 1}) {
        CClipKey clip;
        levels << 1 << 0 << 100 * id << 1 << 0 << 0 << 50.f << 1 << 2 << 200.f << id << 1 << 7 << 0 << 0
               << 1.f << false << 0.f << false << 0 << 50.f << -1;
      }
    } else if (minor == 0) {
      levels << 2;
      for (const int id : {0, 1}) levels << 100.f * id << 200.f << id << 0 << 6.6f << 0.f;
    } else {
      // Up to 2.04 times are floats and have to be rounded: 99.6 becomes 100, as a begin time of
      // 6.6 becomes 7 below.
      if (minor < 5) levels << 2 << 0.f << 99.6f;
      else levels << 2 << 0 << 100;
      levels << 2;
      for (const int id : {0, 1}) {
        if (minor < 4) levels << 1.f << id << 1 << 6.6f << 0.f << 200.f << 0.f << 0.f << 0;
        else levels << 2 << 1 << 1.f << id << 1 << 7 << 0 << 200.f << 0.f << 0 << false << 0 << false;
      }
      if (minor >= 2) levels << 2 << false << true;
    }
    const auto control = LoadControl<CRTSClipControl>(levels.bytes, records);
    ASSERT_TRUE(control) << minor;
    EXPECT_EQ(control->ChannelList.size(), 1u) << minor;
    // The two entries for one source are merged into one, which keeps the flag of the first,
    // false, and not the true of the second.
    EXPECT_EQ(control->ControlStatic, std::vector<uint8_t>{0}) << minor;
    ASSERT_EQ(control->Clips.size(), 2u) << minor;
    // The second clip tells more than the first, whose time and id are 0 anyway. It was written
    // with the id 1, which has to become 0 now that the sources are merged.
    const CClipKey& clip = control->Clips[1];
    EXPECT_EQ(clip.Time, 100) << minor;
    EXPECT_EQ(clip.ClipID, 0) << minor;
    EXPECT_EQ(clip.LoopCount, 1u) << minor;
    EXPECT_EQ(clip.BeginTime, 7) << minor;
    EXPECT_EQ(clip.TransitionRange, 200) << minor;
    ASSERT_NE(control->GetSource(clip), nullptr);
    EXPECT_EQ(control->GetSource(clip)->ParentObject.size(), 1u);
  }
}

TEST(Switcher, ShowsTheChannelsThatItsKeysName) {
  ListOnNode<CRTSSwitcherControl> scene;
  // The basis is what the node falls back on when the list shows nothing, so -5 stands for no
  // channel at all.
  scene.node->Basis.Translate.x = -5;
  EXPECT_EQ(scene.XAt(0), -5);
  ASSERT_EQ(scene.list->AddChannel(scene.a), QV_S_OK);
  ASSERT_EQ(scene.list->AddChannel(scene.b), QV_S_OK);
  // Without keys the first channel is shown.
  EXPECT_EQ(scene.XAt(500), 5);
  const struct {
    Time time;
    int32_t channel;
    ETransitionType type;
  } keys[] = {
      {0, 0, TT_LINEAR}, {200, 1, TT_LINEAR}, {400, 1, TT_LINEAR}, {600, 0, TT_STEP}, {800, 9, TT_STEP}};
  // The type of a key rules the way to it, not the way from it: at 100 the linear key of 200 lies
  // ahead, which makes (1 + 101) / 2 = 51, while at 500 the step of 600 lies ahead and b stays at
  // 105. Channel 9 doesn't exist, so from 800 on the basis shows.
  for (const auto& [time, channel, type] : keys) {
    auto& key = scene.list->Keys.emplace_back();
    key.Time = time;
    key.Channel = channel;
    key.TransitionType = type;
  }
  // 600 comes twice, the second time after 900, to see that going back in time works.
  const std::pair<Time, float> cases[] = {{100, 51}, {300, 103}, {500, 105}, {600, 6}, {900, -5}, {600, 6}};
  for (const auto& [time, x] : cases) EXPECT_FLOAT_EQ(scene.XAt(time), x) << time;

  scene.list->Active = false;
  EXPECT_EQ(scene.list->UpdateControls(100), QV_S_FALSE);
}

TEST(Switcher, ShowsTheSameWhateverItShowedBefore) {
  struct Switched : ListOnNode<CRTSSwitcherControl> {
    Switched() {
      EXPECT_EQ(list->AddChannel(a), QV_S_OK);
      EXPECT_EQ(list->AddChannel(b), QV_S_OK);
    }
  };
  // A fixed seed, so that a failing run can be repeated.
  std::mt19937 random(3);
  for (int run = 0; run < 30; ++run) {
    Switched scene;
    // The time grows by 0, 1 or 2, so several keys may share one time.
    for (Time time = 0; time < 8; time += static_cast<Time>(random() % 3)) {
      auto& key = scene.list->Keys.emplace_back();
      key.Time = time;
      key.Channel = static_cast<int32_t>(random() % 3);  // the last one is missing
      key.TransitionType = random() % 2 ? TT_STEP : TT_LINEAR;
    }
    for (int i = 0; i < 30; ++i) {
      // Runs from -2 to 9 and so goes past the keys, which lie in 0 to 7, on both sides. The cast
      // comes before the subtraction because the random numbers are unsigned.
      const Time time = static_cast<Time>(random() % 12) - 2;
      // fresh is asked once only, while scene has been through the earlier times. Exact equality
      // is right, as both have to do the same arithmetic.
      Switched fresh;
      fresh.list->Keys = scene.list->Keys;
      EXPECT_EQ(scene.XAt(time), fresh.XAt(time)) << run << ' ' << time;
    }
  }
}

TEST(Switcher, LoadsOldKeys) {
  const auto load = [](int channels) {
    ByteWriter levels;
    levels << TransformLevels() << 1 << 0 << 0;
    // Old keys are lists side by side: times, channels, a float and a type for each key. channels
    // sets the length of the second list only, so 2 makes it too short for the three times, and
    // loading fails.
    levels << 3 << 12.5f << -12.5f << 100.f << channels;
    for (int i = 0; i < channels; ++i) levels << i;
    levels << 3 << 0.f << 0.5f << 1.f << 3 << 3 << 3 << 4;
    return LoadControl<CRTSSwitcherControl>(levels.bytes);
  };
  const auto control = load(3);
  ASSERT_TRUE(control);
  ASSERT_EQ(control->Keys.size(), 3u);
  // Halves are rounded away from zero, below zero too.
  EXPECT_EQ(control->Keys[0].Time, 13);
  EXPECT_EQ(control->Keys[1].Time, -13);
  EXPECT_EQ(control->Keys[2].Channel, 2);
  // The first two keys both store the type 3. With the 0 beside it the first comes out as a step,
  // with 0.5 the second eases in.
  EXPECT_EQ(control->Keys[0].TransitionType, TT_STEP);
  EXPECT_EQ(control->Keys[1].TransitionType, TT_EASE_IN);
  EXPECT_FALSE(load(2));
}

TEST(Selector, ShowsTheHighestPriority) {
  ListOnNode<CRTSSelectorControl> scene;
  EXPECT_EQ(scene.list->UpdateControls(0), QV_S_FALSE);
  ASSERT_EQ(scene.list->AddChannel(scene.a), QV_S_OK);
  ASSERT_EQ(scene.list->AddChannel(scene.b), QV_S_OK);
  EXPECT_EQ(scene.XAt(500), 5);
  scene.a->Priority = scene.b->Priority = 1;
  // Between equals the first channel wins.
  EXPECT_EQ(scene.XAt(500), 5);
  scene.b->Priority = 2;
  EXPECT_EQ(scene.XAt(500), 105);
  EXPECT_EQ(scene.list->LastActiveChannel, 1);
  // A channel that is switched off is passed over, however high its priority.
  scene.b->Active = false;
  EXPECT_EQ(scene.XAt(500), 5);
}

// The second channel plays from 1000 on, with more priority than the first.
TEST(Selector, BlendsAheadToWhatTakesOver) {
  ListOnNode<CRTSSelectorControl> scene;
  const CPointer<CRTSClipControl> clips[] = {MakeObject<CRTSClipControl>(), MakeObject<CRTSClipControl>()};
  const CPointer<CKeyframeControl> sources[] = {scene.a, scene.b};
  for (size_t i = 0; i < 2; ++i) {
    ASSERT_EQ(scene.list->AddChannel(clips[i]), QV_S_OK);
    ASSERT_EQ(clips[i]->AddSource(sources[i], false), QV_S_OK);
    CClipKey& clip = clips[i]->Clips.emplace_back();
    clip.ClipID = 0;
    clip.Time = i ? 1000 : 0;
    clip.Priority = static_cast<float>(i + 1);
    clip.Persist = true;
  }
  scene.list->TransitionType = TT_LINEAR;
  // The blend starts 200 before the second clip, with a at 8, and is halfway at 900, as in the
  // clip test. With fTransitionTime at 0 the first clip keeps its own 9 there.
  const std::pair<Time, float> cases[] = {
      {500, 5}, {800, 8}, {900, 9 + (100 - 9) / 2.f}, {1000, 100}, {1500, 105}};
  for (const auto& [time, x] : cases) EXPECT_NEAR(scene.XAt(time), x, 1e-4f) << time;
  scene.list->fTransitionTime = 0;
  EXPECT_FLOAT_EQ(scene.XAt(900), 9);

  // Back to the first one, which plays on when the second ends; another clip right behind keeps it.
  clips[0]->Clips[0].LoopCount = 0;
  scene.list->fTransitionTime = 200;
  CClipKey& clip = clips[1]->Clips[0];
  clip.Time = 0;
  clip.Persist = false;
  // The second channel now ends at 1000. At 900 it is at 109 and halfway to 10, the value that a
  // will have at 1000, not the 9 that it has now: 59.5. At 1010 a is in its next pass, at 0.1.
  for (const auto& [time, x] :
       {std::pair{500, 105.f}, {900, 109 + (10 - 109) / 2.f}, {1000, 10.f}, {1010, 0.1f}})
    EXPECT_NEAR(scene.XAt(time), x, 1e-4f) << time;
  // The resize may move the clips and leave the reference clip dangling, so the lines below go by
  // index.
  clips[1]->Clips.resize(3, clip);
  // This clip begins just when the one before it ends, so the channel never lets go and a must not
  // show between them.
  clips[1]->Clips[1].Time = 1000;
  clips[1]->Clips[2].Time = 5000;
  for (const auto& [time, x] : {std::pair{500, 105.f}, {1000, 100.f}, {1010, 100.1f}})
    EXPECT_NEAR(scene.XAt(time), x, 1e-4f) << time;
  // At 500 the first channel wins with 1 against 0.5. At 1000 the next clip brings its 2, so b's
  // 100 is shown, not a's 10.
  clips[1]->Clips[0].Priority = 0.5f;  // the clip that begins counts, not the one that ends
  for (const auto& [time, x] : {std::pair{500, 5.f}, {1000, 100.f}})
    EXPECT_NEAR(scene.XAt(time), x, 1e-4f) << time;
}

// Something stands at 0 all the time. A wave to 100 and above it a jump to 200 end together, or nearly so.
TEST(Selector, GoesBackInOneWayWhenSeveralChannelsEnd) {
  // The jump ends at 3000, while the wave below it ends at the same time, shortly before or just
  // as the blend begins.
  for (const Time waveEnd : {3000, 2950, 2990, 2800}) {
    ListOnNode<CRTSSelectorControl> scene;
    const CPointer<CKeyframeControl> sources[] = {MakeMove({{0, 0}, {1000, 0}}),
                                                  MakeMove({{0, 100}, {waveEnd - 1000, 100}}),
                                                  MakeMove({{0, 200}, {2000, 200}})};
    for (size_t i = 0; i < 3; ++i) {
      const auto clips = MakeObject<CRTSClipControl>();
      ASSERT_EQ(scene.list->AddChannel(clips), QV_S_OK);
      ASSERT_EQ(clips->AddSource(sources[i], false), QV_S_OK);
      CClipKey& clip = clips->Clips.emplace_back();
      clip.ClipID = 0;
      clip.Time = i ? 1000 : 0;
      clip.Priority = static_cast<float>(i + 1);
      clip.LoopCount = i ? 1 : 0;
    }
    scene.list->TransitionType = TT_LINEAR;
    // The way back leads straight from 200 to 0 in the last 200: 2900 gives 100 and 3000 gives 0.
    // The wave, which is at 100 itself, must not bend that line, whichever of its ends is used.
    for (Time time = 2800; time <= 3200; time += 25)
      EXPECT_NEAR(scene.XAt(time), std::max(0, 3000 - time), 1e-3f) << waveEnd << " at " << time;
  }
}

TEST(Selector, HoldsWhatActedLastUnlessAnotherChannelPlays) {
  ListOnNode<CRTSSelectorControl> scene;
  for (const int i : {0, 1}) {
    const auto clips = MakeObject<CRTSClipControl>();
    ASSERT_EQ(scene.list->AddChannel(clips), QV_S_OK);
    ASSERT_EQ(clips->AddSource(i ? MakeMove({{0, 100}, {1000, 100}}) : MakeMove({{0, 0}, {500, 0}}), false),
              QV_S_OK);
    CClipKey& clip = clips->Clips.emplace_back();
    clip.ClipID = 0;
    clip.Time = 1000;
    clip.Priority = static_cast<float>(i + 1);
    clip.Persist = i == 0;
  }
  // The second clip ends at 2000 and the first one had ended at 1500. Nothing plays any more, so
  // the 100 that was shown last is held, even though the first clip persists.
  for (const Time time : {1999, 2000, 2001, 2011, 9000}) EXPECT_EQ(scene.XAt(time), 100) << time;

  // This move really plays at 2000, so it takes over instead of the held 100.
  const auto keys = MakeMove({{0, 7}, {9000, 7}});
  keys->Priority = 1;
  ASSERT_EQ(scene.list->ReplaceChannel(0, keys), QV_S_OK);
  for (const Time time : {2000, 2001, 2011}) EXPECT_EQ(scene.XAt(time), 7) << time;
  // At a quarter of the speed the clip from 1000 to 2000 lasts from 4000 to 8000. The blend has to
  // be all but done just before 8000, and x must not jump after it.
  scene.list->GetChannel(1)->Frequency = 0.25f;
  for (Time time = 7998; time < 8004; ++time) EXPECT_NEAR(scene.XAt(time), 7, 0.1f) << time;
}

TEST(Selector, MergesWhenItsChannelsStart) {
  using Starts = std::vector<CControl::ActiveStart>;
  // Turns the starts into arrays, which compare by value and can be printed when a check fails.
  const auto tell = [](const Starts& starts) {
    std::vector<std::array<float, 3>> told;
    for (const auto& [time, priority, range] : starts)
      told.push_back({static_cast<float>(time), priority, range});
    return told;
  };
  // A priority of 0 marks an end: low acts from 0 to 500, high from 200 to 300.
  const Starts low{{0, 1, 0}, {500, 0, 0}}, high{{200, 2, 0}, {300, 0, 0}};
  EXPECT_EQ(tell(MergeActiveStarts(low, {}, 50)), tell(low));
  EXPECT_EQ(tell(MergeActiveStarts({}, low, 50)), tell(low));
  // The low one counts again when the high one is over.
  const Starts merged{{0, 1, 0}, {200, 2, 50}, {300, 1, 50}, {500, 0, 0}};
  // The given 50 goes to the starts where one list takes over from the other, at 200 and 300. The
  // order of the arguments must not matter.
  EXPECT_EQ(tell(MergeActiveStarts(low, high, 50)), tell(merged));
  EXPECT_EQ(tell(MergeActiveStarts(high, low, 50)), tell(merged));
  // The other list lies above low from the start and has no end, so none of low's starts is left.
  EXPECT_EQ(tell(MergeActiveStarts(low, {{0, 5, 0}}, 50)), tell({{0, 5, 0}}));
}

struct LayerOnNode : ListOnNode<CRTSLayerControl> {
  LayerOnNode() {
    EXPECT_EQ(list->AddChannel(a), QV_S_OK);
    EXPECT_EQ(list->AddChannel(b), QV_S_OK);
  }
  // AddChannel has made the track that is indexed here, so the channel must have been added first.
  // The reference may dangle after the next key of the same channel.
  CRTSLayerControl::CWeightKey& AddKey(size_t channel, Time time, float weight, float constraint = 1) {
    auto& key = list->ChannelWeights[channel].emplace_back();
    key.Time = time;
    key.Weight = weight;
    key.Constraint = constraint;
    return key;
  }
};

TEST(LayerControl, StacksItsChannelsByWeight) {
  LayerOnNode scene;
  EXPECT_EQ(scene.XAt(500), 0);  // no weights
  scene.AddKey(0, 0, 0);
  scene.AddKey(0, 1000, 1);
  // The weight is halfway from 0 to 1, so half of a's 5 is shown.
  EXPECT_FLOAT_EQ(scene.XAt(500), 2.5f);
  scene.list->LayerTransition = ELayerTransition::LAYER_TRANSITION_RTS;
  // In this mode a time between the keys gives 0 instead of 2.5, while the key at 1000, with its
  // weight of 1, gives all of a's 10.
  EXPECT_FLOAT_EQ(scene.XAt(500), 0);
  EXPECT_FLOAT_EQ(scene.XAt(1000), 10);

  scene.list->ChannelWeights[0].clear();
  // The constraint is the share that a channel leaves to those that come after it. a leaves a
  // half, so b adds 50 at 0 and 55 at 1000.
  scene.AddKey(0, 0, 1, 0.5f);
  scene.AddKey(1, 0, 1, 0);
  EXPECT_FLOAT_EQ(scene.XAt(0), 50);  // half of the second is left
  EXPECT_FLOAT_EQ(scene.XAt(1000), 10 + 55);
  scene.list->LayerType = ELayerType::LAYER_TYPE_BACKWARD_CONSTRAINT;
  // Now b comes first, and its constraint of 0 leaves nothing for a.
  EXPECT_FLOAT_EQ(scene.XAt(1000), 110);

  scene.a->RtsKeys[0].Sign = scene.a->RtsKeys[1].Sign = -1;
  // With a half left over, a has a part in the result again, and its sign has to reach the node.
  scene.list->ChannelWeights[1][0].Constraint = 0.5f;
  scene.XAt(0);
  EXPECT_EQ(scene.node->Local.Sign, -1);
}

TEST(LayerControl, LoadsOldLayouts) {
  const auto load = [](int minor, int mode) {
    ByteWriter levels;
    levels << TransformLevels() << 2 << minor << 2;
    if (minor < 3) levels << 0 << 0;
    else levels << uint64_t{0} << uint64_t{0};
    if (minor < 4) {
      // The first row holds 0.25 and 1 for the two channels at the first key, the second 0.5 and
      // 0. Loading has to turn this round, so that the first channel gets 0.25 and 0.5. The times
      // below are shared by both channels.
      levels << 2 << 2 << 0.25f << 1.f << 2 << 0.5f << 0.f;  // a row for each key
      levels << 2 << 0.f << 99.6f;
      if (minor > 0) levels << 0 << 2 << 0 << 3;
      return LoadControl<CRTSLayerControl>(levels.bytes);
    }
    // From 2.04 on each channel has a track of its own, with its own times and types; constraints
    // of its own follow with 2.06.
    levels << mode;
    if (minor > 4) levels << 1;
    for (int channel = 0; channel < 2; ++channel) {
      levels << 2 << 0.f << 99.6f << 2 << (channel ? 1.f : 0.25f) << (channel ? 0.f : 0.5f) << 0 << 2 << 0
             << 3;
      if (minor > 5) levels << 2 << 0.125f << 0.125f;
    }
    return LoadControl<CRTSLayerControl>(levels.bytes);
  };
  // Before 2.06 the constraints are derived. Backward they are 1 minus the weight, 0.75 and 0.5;
  // forward they come out as 1 and 0, the same numbers as the second channel's weights. The mode 0
  // means forward in 2.05 but backward in 2.06.
  const struct {
    int minor, mode;
    ELayerType type;
    std::array<float, 2> constraints;  // of the first channel
  } cases[] = {
      {0, 0, ELayerType::LAYER_TYPE_FORWARD_CONSTRAINT, {1, 0}},
      {3, 0, ELayerType::LAYER_TYPE_FORWARD_CONSTRAINT, {1, 0}},
      {4, 1, ELayerType::LAYER_TYPE_BACKWARD_CONSTRAINT, {0.75f, 0.5f}},
      {5, 0, ELayerType::LAYER_TYPE_FORWARD_CONSTRAINT, {1, 0}},
      {6, 0, ELayerType::LAYER_TYPE_BACKWARD_CONSTRAINT, {0.125f, 0.125f}},
  };
  for (const auto& [minor, mode, type, constraints] : cases) {
    const auto control = load(minor, mode);
    ASSERT_TRUE(control) << minor;
    EXPECT_EQ(control->LayerType, type) << minor;
    ASSERT_EQ(control->ChannelWeights.size(), 2u) << minor;
    for (size_t i = 0; i < 2; ++i) {
      const auto& key = control->ChannelWeights[0][i];
      EXPECT_EQ(key.Time, i ? 100 : 0) << minor;
      EXPECT_EQ(key.Weight, i ? 0.5f : 0.25f) << minor;
      EXPECT_EQ(key.Constraint, constraints[i]) << minor;
      // 2.00 stores no types, so both of its keys have to be linear.
      EXPECT_EQ(key.TransitionType, i && minor ? TT_EASE_IN : TT_LINEAR) << minor;
    }
    EXPECT_EQ(control->ChannelWeights[1][0].Weight, 1) << minor;
  }
}

}  // namespace
}  // namespace QV
