/*
 * Tests clips, the stretches of source controls that a clip control plays one after another. Free
 * functions map a moment to a time in the source, measure a clip and find the one in charge; the
 * control uses its clips and numbered sources to move a node and to report priority, starts and
 * latest activity. The Clips fixture has sources whose X values lie 100 apart, so the node's
 * position tells which one is shown. The random test compares played controls with fresh ones.
 */
#include "engine/controls/clip.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "tests/engine/controls/scene.h"

namespace QV {

// It stands in QV itself, where argument-dependent lookup finds it when vectors of these are
// compared; in the unnamed namespace it wouldn't be found.
inline bool operator==(const CControl::ActiveStart& a, const CControl::ActiveStart& b) {
  return a.Start == b.Start && a.Priority == b.Priority && a.Range == b.Range;
}

namespace {

using namespace Testing;
using enum ETransitionType;

CClipKey MakeClip(uint32_t loops, Time begin = 0, Time end = 0, bool reverse = false) {
  CClipKey clip;
  clip.LoopCount = loops;
  clip.BeginTime = begin;
  clip.EndTime = end;
  clip.Reverse = reverse;
  return clip;
}

TEST(ClipTiming, MapsTimesIntoTheSource) {
  const CClipKey plain = MakeClip(1), trimmed = MakeClip(1, 200), twice = MakeClip(2), endless = MakeClip(0),
                 cut = MakeClip(1, 0, 300), reverse = MakeClip(1, 0, 0, true),
                 reverseTrimmed = MakeClip(1, 200, 300, true);
  CClipKey fast = endless, step = endless, still = plain, broken = plain, padded = endless;
  fast.Frequency = 2;
  step.TimeWarpType = TT_STEP;
  still.Frequency = 0;
  broken.Frequency = std::numeric_limits<float>::quiet_NaN();
  padded.Padding = 500;
  // The source lasts 1000. The very end of a pass belongs to that pass, so two loops give 1000 at
  // 1000 and 1 at 1001. Padding lengthens a pass: 1600 - (1000 + 500) = 100. In reverse the cuts
  // apply in playing order, so a front cut of 200 begins at 1000 - 200 = 800 and a back cut of 300
  // stops at 300. A frequency of 0 or NaN stays at 0.
  const struct {
    const CClipKey& clip;
    Time time, local;
  } cases[] = {
      {trimmed, 0, 200},     {trimmed, 200, 200},      {trimmed, 999, 999},
      {trimmed, 1000, 1000}, {trimmed, 1500, 1000},    {twice, 1000, 1000},
      {twice, 1001, 1},      {twice, 5000, 1000},      {endless, 5250, 250},
      {cut, 900, 700},       {reverse, 0, 1000},       {reverse, 250, 750},
      {reverse, 1000, 0},    {reverseTrimmed, 0, 800}, {reverseTrimmed, 900, 300},
      {fast, 600, 200},      {step, 999, 0},           {step, 2000, 1000},
      {still, 700, 0},       {broken, 700, 0},         {padded, 1600, 100},
      {plain, -50, 0},
  };
  for (const auto& [clip, time, local] : cases)
    EXPECT_EQ(GetClipLocalTime(time, clip, 1000), local) << "at " << time;
  EXPECT_EQ(GetClipLocalTime(500, plain, 0), 0);

  // In a very long pass a moment is a small part, but no end of one.
  constexpr Time hour = 3600000;
  for (const Time time : {10, 5000}) {
    EXPECT_EQ(GetClipLocalTime(time, endless, TIME_ENDLESS), time);
    EXPECT_EQ(GetClipLocalTime(hour + time, twice, hour), time);
  }
  EXPECT_EQ(GetClipLocalTime(hour, twice, hour), hour);

  CClipKey late = plain;
  late.Time = 300;
  EXPECT_EQ(GetClipLocalTime(500, late, 1000), 200);
}

TEST(ClipTiming, MeasuresClips) {
  CClipKey clip = MakeClip(3, 200, 100);
  clip.Frequency = 2;
  clip.Time = 1000;
  // The front cut counts at double speed: 1000 + 200 / 2 = 1100. The duration runs from Time
  // rather than from that start, and loses only the back cut: (3 * 1000 - 100) / 2 = 1450.
  EXPECT_EQ(GetClipStart(clip), 1100);
  EXPECT_EQ(GetClipDuration(clip, 1000), 1450);
  EXPECT_EQ(GetClipEnd(clip, 1000), 2450);
  clip.LoopCount = 0;
  EXPECT_EQ(GetClipDuration(clip, 1000), TIME_ENDLESS);
  clip.LoopCount = UINT32_MAX;  // more than any timeline holds
  clip.Frequency = 1e-30f;
  EXPECT_EQ(GetClipEnd(clip, 1000), INT32_MAX);
}

TEST(ClipTiming, FindsClipsByTheirStart) {
  std::vector<CClipKey> clips(3);
  for (size_t i = 0; i < 3; ++i) clips[i].Time = static_cast<Time>(i) * 1000;
  clips[1].BeginTime = 100;
  clips[2].BeginTime = 50;
  // The clips start at 0, 1100 and 2050. At exactly 1100 the first clip is still Previous, with
  // UntilNext 0, while the last clip already counts from its Time of 2000.
  const struct {
    Time time;
    bool hasBegun;
    size_t previous, next;
    Time until;
  } cases[] = {{-1, false, 0, 0, 0},  {0, true, 0, 0, 0},      {500, true, 0, 1, 600}, {1050, true, 0, 1, 50},
               {1100, true, 0, 1, 0}, {1500, true, 1, 2, 550}, {2000, true, 2, 2, 0}};
  for (const auto& [time, hasBegun, previous, next, until] : cases) {
    const ClipPlace place = FindClipAt(time, clips);
    EXPECT_EQ(place.HasBegun, hasBegun) << time;
    EXPECT_EQ(place.Previous, previous) << time;
    EXPECT_EQ(place.Next, next) << time;
    EXPECT_EQ(place.UntilNext, until) << time;
  }
  EXPECT_FALSE(FindClipAt(0, {}).HasBegun);
  clips[2].BeginTime = -900;  // the last clip starts before its Time
  EXPECT_EQ(FindClipAt(1500, clips).Previous, 2u);
}

class Clips : public testing::Test {
 protected:
  Clips() {
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    // Only the second source is static, so ControlStatic is {0, 1, 0} in the tests below.
    for (const auto& source : sources) EXPECT_EQ(control->AddSource(source, source == sources[1]), QV_S_OK);
  }

  CClipKey& AddClip(Time time, int32_t source, float priority = 0) {
    CClipKey& clip = control->Clips.emplace_back();
    clip.Time = time;
    clip.ClipID = source;
    clip.Priority = priority;
    return clip;
  }
  std::vector<CControl::ActiveStart> Starts(Time time, Time duration) const {
    std::vector<CControl::ActiveStart> starts;
    control->CollectActiveStarts(time, duration, starts);
    return starts;
  }

  const CPointer<CNode> node = MakeObject<CNode>();
  const CPointer<CRTSClipControl> control = MakeObject<CRTSClipControl>();
  const CPointer<CKeyframeControl> sources[3] = {
      MakeMove({{0, 0}, {1000, 10}}), MakeMove({{0, 100}, {1000, 110}}), MakeMove({{0, 200}, {1000, 210}})};
};

TEST_F(Clips, GoWithTheirSource) {
  EXPECT_EQ(control->AddChannel(MakeMove({})), QV_E_INVALIDARG);
  for (const int32_t source : {0, 1, 2, 1}) AddClip(0, source);
  // Removing the source takes both its clips and its flag along, and the clip of source 2 must
  // still find it although the list has become shorter.
  ASSERT_EQ(control->RemoveChannel(sources[1]), QV_S_OK);
  EXPECT_EQ(control->ControlStatic, (std::vector<uint8_t>{0, 0}));
  ASSERT_EQ(control->Clips.size(), 2u);
  EXPECT_EQ(control->GetSource(control->Clips[1]), sources[2]);
  EXPECT_EQ(control->GetSource(CClipKey()), nullptr);
}

TEST_F(Clips, AreClonedAndAssignedWithTheirSources) {
  AddClip(0, 1);
  CPointer<CBase> copy;
  // A copy has the clips alone, a clone has the static flags too, and AssignTo moves the sources
  // over and leaves this control without any.
  ASSERT_EQ(control->CreateCopy(copy), QV_S_OK);
  auto& plain = dynamic_cast<CRTSClipControl&>(*copy);
  EXPECT_EQ(plain.ChannelList.size() + plain.ControlStatic.size(), 0u);
  EXPECT_EQ(plain.Clips.size(), 1u);

  PointerMap map;
  CPointer<CBase> clone;
  ASSERT_EQ(control->CloneWithMap(clone, map), QV_S_OK);
  EXPECT_EQ(dynamic_cast<CRTSClipControl&>(*clone).ControlStatic, control->ControlStatic);

  ReleaseList released;
  ASSERT_EQ(control->AssignTo(copy, released), QV_S_OK);
  EXPECT_EQ(plain.ControlStatic, (std::vector<uint8_t>{0, 1, 0}));
  EXPECT_EQ(plain.GetSource(plain.Clips[0]), sources[1]);
  EXPECT_EQ(control->ChannelList.size() + control->ControlStatic.size(), 0u);
}

TEST_F(Clips, TellWhenTheyStartToAct) {
  AddClip(0, 0, 1);
  AddClip(1000, 1, 2).TransitionRange = 50;
  AddClip(3000, 2, 3).Persist = true;
  EXPECT_EQ(Starts(0, 500), (std::vector<CControl::ActiveStart>{{0, 1, 200}}));
  // In the window from 200 to 1200 the running clip is reported as starting at 200. The second
  // clip doesn't persist, so its end at 2000 comes as a start with priority 0, even past the
  // window.
  EXPECT_EQ(Starts(200, 1000),
            (std::vector<CControl::ActiveStart>{{200, 1, 200}, {1000, 2, 50}, {2000, 0, 50}}));
  EXPECT_EQ(Starts(2500, 1000), (std::vector<CControl::ActiveStart>{{3000, 3, 200}}));
  control->Frequency = 2;
  EXPECT_EQ(Starts(100, 500),
            (std::vector<CControl::ActiveStart>{{100, 1, 200}, {500, 2, 50}, {1000, 0, 50}}));
  control->Active = false;
  EXPECT_TRUE(Starts(0, 500).empty());

  control->Active = true;
  control->Frequency = 1;
  control->Clips.back().BeginTime = 200;  // until then the clip before it acts
  control->Clips[1].LoopCount = 0;
  EXPECT_EQ(Starts(3100, 50), (std::vector<CControl::ActiveStart>{{3100, 2, 50}}));
}

TEST_F(Clips, TellWhatActedLast) {
  AddClip(100, 0, 1);
  AddClip(2000, 1, 2);
  AddClip(4000, 2, 0).Persist = true;
  // A clip that acts gives 3 with its start and priority, unless what was found before has a
  // higher priority, which gives 0 and changes nothing. In the gap after the first clip, the start
  // is that clip's end, 100 + 1000 = 1100. The persistent clip, over at 5000, still answers 2.
  const struct {
    Time time;
    CControl::Activity before;
    int answer;
    Time start, end;
    float priority;
  } cases[] = {
      {0, {-1, TIME_ENDLESS, 0}, 1, -1, 100, 0},  // the first clip lies ahead
      {500, {-1, TIME_ENDLESS, 0}, 3, 100, TIME_ENDLESS, 1},
      {1500, {-1, TIME_ENDLESS, 0}, 1, 1100, 1500, 0},  // between two clips
      {2500, {-1, TIME_ENDLESS, 1}, 3, 2000, TIME_ENDLESS, 2},
      {2500, {-1, TIME_ENDLESS, 5}, 0, -1, TIME_ENDLESS, 5},
      {9000, {-1, TIME_ENDLESS, -1}, 2, 5000, TIME_ENDLESS, 0},
  };
  for (const auto& [time, before, answer, start, end, priority] : cases) {
    CControl::Activity best = before;
    EXPECT_EQ(control->QueryLatestEvent(time, best), answer) << time;
    EXPECT_EQ(best.Start, start) << time;
    EXPECT_EQ(best.End, end) << time;
    EXPECT_EQ(best.Priority, priority) << time;
  }
}

TEST_F(Clips, HaveThePriorityOfClipAndSource) {
  sources[0]->Priority = 0.5f;
  AddClip(0, 0, 1).Persist = true;
  AddClip(1000, 1, 2);
  AddClip(3000, 2);
  // The priorities of clip and source add up, 1 + 0.5. The second clip doesn't persist, so it is 2
  // up to 2000 and 0 right after.
  const std::pair<Time, float> cases[] = {{-10, 0}, {500, 1.5f}, {2000, 2}, {2001, 0}};
  for (const auto& [time, priority] : cases) {
    static_cast<void>(control->UpdatePriority(time));
    EXPECT_EQ(control->Priority, priority) << time;
  }
  control->Priority = 9;
  EXPECT_EQ(control->GetPriorityAt(-10), 9);
  EXPECT_EQ(control->GetPriorityAt(500), 1.5f);
  EXPECT_TRUE(control->IsPersistentAt(500));
  EXPECT_FALSE(control->IsPersistentAt(1500));
  // At 1000 the second clip only just starts, and the first is still in charge.
  for (const int32_t last : {0, 1}) {  // whatever was evaluated before
    control->LastClip = last;
    EXPECT_EQ(control->GetPriorityAt(1000), 1.5f);
  }
}

// The clip before the last one shows on through a clip that has nothing to show, but not into the next one.
TEST_F(Clips, BeginWithTheirOwnFirstFrameBehindAnEmptyOne) {
  const auto empty = MakeObject<CLinkControl>();
  ASSERT_EQ(control->AddSource(empty, false), QV_S_OK);
  AddClip(0, 0);
  AddClip(1000, 3);
  AddClip(2000, 2);
  AddClip(5000, 1);
  // Each time is reached from three other moments, so neither seeking back nor forward may change
  // the result. At 1500 the empty clip leaves the 10 at which the first one ended.
  for (const Time before : {0, 1999, 2001}) {
    for (const auto& [time, x] : {std::pair<Time, float>{1500, 10}, {2000, 200}, {2100, 201}}) {
      ASSERT_EQ(node->UpdateControls(before), QV_S_OK);
      ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
      EXPECT_FLOAT_EQ(node->Local.Translate.x, x) << "at " << time << " after " << before;
    }
  }
}

// Clips with their fronts cut off, which may begin in another order than that of their times.
struct RandomClips {
  const CPointer<CNode> node = MakeObject<CNode>();
  const CPointer<CRTSClipControl> control = MakeObject<CRTSClipControl>();

  explicit RandomClips(uint32_t seed) {
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    for (const float x : {100.f, 200.f, 300.f})
      EXPECT_EQ(control->AddSource(MakeMove({{0, x}, {400, x + 40}}), false), QV_S_OK);
    // A seed gives the same clips each time, which lets a test build a twin of a played object.
    // Taking remainders avoids the standard distributions, whose results may differ between
    // libraries.
    std::mt19937 random(seed);
    const auto below = [&random](uint32_t end) { return static_cast<int32_t>(random() % end); };
    Time time = 0;
    for (int count = 2 + below(4); count > 0; --count) {
      CClipKey& clip = control->Clips.emplace_back();
      clip.Time = time += 100 * below(3);
      // Times never go back, but starts can: a clip at 0 cut by 400 starts after one at 100 that
      // isn't cut.
      clip.BeginTime = 100 * below(5);
      clip.ClipID = below(3);
      clip.Priority = static_cast<float>(below(2));
      clip.Persist = below(2) != 0;
    }
  }

  std::vector<float> ShowAt(Time time) const {
    EXPECT_TRUE(node->UpdateControls(time).Ok());
    CControl::Activity latest{-1000, TIME_ENDLESS, 0};
    const int answer = control->QueryLatestEvent(time, latest);
    static_cast<void>(control->UpdatePriority(time));
    std::vector<float> shown{node->Local.Translate.x, control->Priority, static_cast<float>(answer),
                             static_cast<float>(latest.Start), latest.Priority};
    std::vector<CControl::ActiveStart> starts;
    control->CollectActiveStarts(time, 300, starts);
    for (const CControl::ActiveStart& start : starts) shown.push_back(static_cast<float>(start.Start));
    return shown;
  }
};

TEST(RandomClipLists, ShowTheSameWhateverWasPlayedBefore) {
  for (uint32_t seed = 0; seed < 3000; ++seed) {
    const RandomClips played(seed);
    std::mt19937 random(seed);
    for (int frame = 0; frame < 5; ++frame) {
      // Times from 0 to 1200 in steps of 50 can land both on the clips' starts and between them.
      const auto time = static_cast<Time>(random() % 25 * 50);
      // The fresh twin has seen no other frame, so a difference comes from what was played before.
      ASSERT_EQ(played.ShowAt(time), RandomClips(seed).ShowAt(time)) << "seed " << seed << " at " << time;
    }
  }
}

}  // namespace
}  // namespace QV
