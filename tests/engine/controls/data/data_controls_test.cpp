/*
 * Tests three controls that choose which of several sources to evaluate: clips by their place on a
 * timeline, a switcher by its keys and a selector by priority. The fixture puts three probes under
 * a control in a node, applies the node at a given time and asks the probes which of them ran and
 * at which local time. The tests without the fixture load records written byte by byte, in old and
 * present layouts.
 */
#include <gtest/gtest.h>

#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/data/data_description_control.h"
#include "engine/controls/data/data_selector_control.h"
#include "engine/controls/data/data_switcher_control.h"
#include "tests/engine/controls/data/probe.h"
#include "tests/engine/controls/data/stored_controls.h"

namespace QV {
namespace {

using namespace Testing;

class DataControls : public testing::Test {
 protected:
  using Shown = std::vector<std::pair<int, Time>>;

  // Sources are added in probe order, so a ClipID of 0 to 2 is an index into probes, while 9 or -1
  // finds nothing.
  CPointer<CDataClipControl> MakeClips(std::vector<CClipKey> clips) {
    auto control = MakeObject<CDataClipControl>();
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    for (const auto& probe : probes) EXPECT_EQ(control->AddSource(probe, false), QV_S_OK);
    control->Clips = std::move(clips);
    return control;
  }
  template <typename List>
  CPointer<List> MakeList() {
    auto control = MakeObject<List>();
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    for (const auto& probe : probes) EXPECT_EQ(control->AddChannel(probe), QV_S_OK);
    return control;
  }

  // Which probes were evaluated, and at which times.
  Shown Evaluate(Time time) {
    EXPECT_EQ(node->ApplyControls(time), QV_S_OK);
    Shown shown;
    for (int i = 0; i < 3; ++i) {
      // TakeTime empties the probe, so a time left from an earlier call cannot show up here.
      if (const auto local = probes[i]->TakeTime()) shown.emplace_back(i, *local);
    }
    return shown;
  }

  const CPointer<CNode> node = MakeObject<CNode>();
  const CPointer<CProbe> probes[3] = {MakeObject<CProbe>(), MakeObject<CProbe>(), MakeObject<CProbe>()};
};

TEST_F(DataControls, ClipEvaluatesAndWritesOneSource) {
  const auto control = MakeClips({ClipAt(1000, 1), ClipAt(3000, 0), ClipAt(5000, 2), ClipAt(7000, 9)});
  // BeginTime is a lower bound for the local time, not an offset: 1400 - 1000 gives 400, not 500,
  // and times ahead of the clip are raised to 100. The upper bound is the probe's end, so 2999
  // gives 1000.
  control->Clips[0].BeginTime = 100;
  probes[2]->Start = 300;
  const std::pair<Time, Shown> cases[] = {
      {-50, {{1, 100}}},  // the start of the first clip
      {1400, {{1, 400}}}, {2999, {{1, 1000}}},
      {3000, {{0, 0}}},   {5299, {{0, 1000}}},  // the third has nothing to show yet
      {5300, {{2, 300}}}, {7500, {}},           // the last one has no source
  };
  for (const auto& [time, shown] : cases) EXPECT_EQ(Evaluate(time), shown) << time;
  EXPECT_EQ((std::array{probes[0]->Writes, probes[1]->Writes, probes[2]->Writes}), (std::array{2, 3, 1}));

  // Time is scaled before the clip is looked up: 600 * 2 - 1000 = 200.
  control->Frequency = 2;
  EXPECT_EQ(Evaluate(600), (Shown{{1, 200}}));
  // A negative begin does not reach the source: 400 * 2 = 800 is still ahead of the clip at 1000,
  // and the probe gets 0.
  control->Clips[0].BeginTime = -300;
  EXPECT_EQ(Evaluate(400), (Shown{{1, 0}}));
}

TEST_F(DataControls, ClipAnswers) {
  EXPECT_EQ(MakeObject<CDataClipControl>()->ApplyControls(0), QV_E_INVALIDARG);
  const auto control = MakeClips({});
  // An index beyond the list must not be followed; applying the controls sets it back to 0.
  control->LastClip = 5;
  EXPECT_EQ(control->ApplyData(), QV_S_FALSE);
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  EXPECT_EQ(control->LastClip, 0);
  control->Clips = {ClipAt(0, -1)};
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  EXPECT_EQ(control->ApplyData(), QV_S_FALSE);

  control->Clips = {ClipAt(0, 0)};
  // QV_S_FALSE from a source counts as success, while an error is passed on by both calls. An
  // inactive control answers QV_S_FALSE even with a failing source.
  probes[0]->Answer = QV_S_FALSE;
  EXPECT_EQ(control->ApplyControls(0), QV_S_OK);
  probes[0]->Answer = QV_E_STREAM;
  EXPECT_EQ(control->ApplyControls(0), QV_E_STREAM);
  EXPECT_EQ(control->ApplyData(), QV_E_STREAM);
  control->Active = false;
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
}

TEST_F(DataControls, ClipUpdatesItsPriorityAtTheUnscaledTime) {
  const auto control = MakeClips({ClipAt(0, 0, 1), ClipAt(1006, 1, 2)});
  control->Clips[1].Persist = true;
  control->Frequency = 2;
  probes[0]->Priority = 0.5f;
  // UpdatePriority takes the time as it is, while the questions below scale it by 2, so 503 means
  // 1006 and reaches the second clip. Clip and source priorities add up, 1 + 0.5 = 1.5. At 1001
  // the first clip still counts although its source ends at 1000; the second persists and still
  // counts at 9000.
  const std::pair<Time, float> cases[] = {{-1, 0}, {600, 1.5f}, {1001, 1.5f}, {1006, 2}, {9000, 2}};
  for (const auto& [time, priority] : cases) {
    static_cast<void>(control->UpdatePriority(time));
    EXPECT_EQ(control->Priority, priority) << time;
  }
  EXPECT_EQ(control->GetPriorityAt(502), 1.5f);
  EXPECT_EQ(control->GetPriorityAt(503), 2);
  EXPECT_FALSE(control->IsPersistentAt(502));
  EXPECT_TRUE(control->IsPersistentAt(503));
  EXPECT_EQ(control->GetEndTime(), 2006);
}

TEST_F(DataControls, SwitcherFollowsItsKeysToTheNextActiveChannel) {
  EXPECT_EQ(MakeObject<CDataSwitcherControl>()->ApplyControls(0), QV_S_OK);
  const auto control = MakeList<CDataSwitcherControl>();
  EXPECT_EQ(Evaluate(50), (Shown{{0, 50}}));
  // The first key's channel applies even before its time, and of two keys at the same time the
  // later entry wins.
  control->Keys = {{{100}, 1}, {{100}, 0}};
  EXPECT_EQ(Evaluate(50), (Shown{{1, 50}}));
  EXPECT_EQ(Evaluate(100), (Shown{{0, 100}}));
  control->Keys = {{{100}, 1}, {{300}, 0}, {{500}, -1}, {{700}, 3}};
  const std::pair<Time, Shown> cases[] = {
      {0, {{1, 0}}}, {299, {{1, 299}}}, {300, {{0, 300}}}, {500, {}}, {700, {}}};
  for (const auto& [time, shown] : cases) EXPECT_EQ(Evaluate(time), shown) << time;

  // Time wraps at 1000, the end of the probes, so 2250 becomes 250. The key there names channel 1,
  // which is inactive, and the search moves up to 2. With 2 inactive as well, it does not go round
  // to channel 0.
  control->Repeat = ERepeatType::RT_WRAP;
  probes[1]->Active = false;
  EXPECT_EQ(Evaluate(2250), (Shown{{2, 250}}));
  probes[2]->Active = false;
  EXPECT_EQ(control->ApplyControls(250), QV_S_FALSE);
  EXPECT_EQ(probes[0]->Writes + probes[1]->Writes + probes[2]->Writes, 0);
}

TEST_F(DataControls, SelectorTakesTheFirstOfTheHighestPriority) {
  EXPECT_EQ(MakeObject<CDataSelectorControl>()->ApplyControls(0), QV_E_INVALIDARG);
  const auto control = MakeList<CDataSelectorControl>();
  control->Frequency = 2;
  EXPECT_EQ(Evaluate(10), (Shown{{0, 20}}));
  probes[1]->Priority = probes[2]->Priority = 2;
  EXPECT_EQ(Evaluate(10), (Shown{{1, 20}}));
  probes[1]->Active = false;
  EXPECT_EQ(Evaluate(10), (Shown{{2, 20}}));
  EXPECT_EQ(probes[2]->Writes, 0);
  probes[2]->Answer = QV_E_STREAM;
  EXPECT_EQ(control->ApplyControls(10), QV_E_STREAM);
}

TEST_F(DataControls, SelectorAsksClipsThroughTheirTimeline) {
  const auto selector = MakeObject<CDataSelectorControl>();
  const auto clips = MakeObject<CDataClipControl>();
  probes[0]->Priority = 1;
  ASSERT_EQ(clips->AddSource(probes[1], false), QV_S_OK);
  // While the clip runs, from 2000 to 3000, its priority of 5 beats the probe's 1; at 1500 and
  // 3500 it does not count.
  clips->Clips = {ClipAt(2000, 0, 5)};
  ASSERT_EQ(selector->AddChannel(probes[0]), QV_S_OK);
  ASSERT_EQ(selector->AddChannel(clips), QV_S_OK);
  ASSERT_EQ(node->AddControl(selector), QV_S_OK);
  EXPECT_EQ(Evaluate(1500), (Shown{{0, 1500}}));
  EXPECT_EQ(Evaluate(2500), (Shown{{1, 500}}));
  EXPECT_EQ(Evaluate(3500), (Shown{{0, 3500}}));
}

// The second link leads to an object of another class, the third to none.
ByteWriter WithSources(int major, int minor) {
  return ByteWriter() << DataLevels() << major << minor << 3 << uint64_t{2} << uint64_t{3} << uint64_t{4};
}
// Ids 2 and 3 answer the first two links above; no record has the id 4.
Bytes SourceRecords() {
  RegisterClasses<CProbe, CDataDescriptionControl>();
  return (ByteWriter() << MakeRecord("CProbe", 2, DataLevels())
                       << MakeRecord("CDataDescriptionControl", 3,
                                     (ByteWriter() << ControlLevels() << 1 << 0 << 0).bytes))
      .bytes;
}

TEST(StoredDataControls, ClipOfOldVersions) {
  // Times are floats in this version, and halves are rounded away from zero on loading: 10.5
  // becomes 11, and -10.5 becomes -11.
  const Bytes floatClip =
      (ByteWriter() << 2 << 0 << 2.f << 0 << 3 << 10.5f << 20.f << 100.f << 4.f << 30.f << true << 1 << true)
          .bytes;
  const Bytes warpedClip = (ByteWriter() << 2 << 2 << 1.f << 1 << 1 << 5 << 6 << 200.f << 0.f << 7 << false
                                         << 0 << false << 9.f << 3 << 25.f)
                               .bytes;
  const Bytes rest = (ByteWriter() << 2 << floatClip << warpedClip << 1 << uint8_t{7}).bytes;
  // Minor version 0 stores the clip times as floats and 1 as integers, in a list ahead of the
  // clips; both must load alike.
  for (const ByteWriter& levels :
       {WithSources(2, 0) << 2 << -10.5f << 10.5f << rest, WithSources(2, 1) << 2 << -11 << 11 << rest}) {
    const auto control = LoadControl<CDataClipControl>(levels.bytes, SourceRecords());
    ASSERT_TRUE(control);
    ASSERT_EQ(control->Clips.size(), 2u);
    const CClipKey &first = control->Clips[0], &second = control->Clips[1];
    EXPECT_EQ(std::tuple(first.Time, first.Frequency, first.LoopCount, first.BeginTime, first.Padding,
                         first.Priority, first.Reverse),
              std::tuple(-11, 2.f, 3u, 11, 30, 4.f, true));
    EXPECT_EQ(std::tuple(second.Time, second.ClipID, second.EndTime, second.TimeWarpStrength),
              std::tuple(11, 1, 6, 25.f));
    // The single stored byte, 7, turns into one entry for each of the three links.
    EXPECT_EQ(control->ControlStatic, (std::vector<uint8_t>{1, 0, 0}));
    EXPECT_TRUE(control->GetSource(first) && control->GetSource(first)->HasParentObjects());
    EXPECT_FALSE(control->GetSource(second));
  }
  EXPECT_FALSE(
      LoadControl<CDataClipControl>((WithSources(2, 1) << 1 << 11 << rest).bytes));  // a time is missing
}

TEST(StoredDataControls, SwitcherOfTheOldVersion) {
  const auto control =
      LoadControl<CDataSwitcherControl>((WithSources(1, 0) << 1 << 99.5f << 1 << 1).bytes, SourceRecords());
  ASSERT_TRUE(control);
  ASSERT_EQ(control->Keys.size(), 1u);
  EXPECT_EQ(std::pair(control->Keys[0].Time, control->Keys[0].Channel), std::pair(100, 1));
  // The key asks for channel 1, whose link leads to the wrong class, and channel 2 is empty too;
  // the probe in channel 0 is not taken instead.
  EXPECT_EQ(control->ApplyControls(0), QV_S_FALSE);
  EXPECT_FALSE(LoadControl<CDataSwitcherControl>((WithSources(1, 0) << 1 << 99.5f << 0).bytes));
}

TEST(StoredDataControls, PresentLayouts) {
  constexpr uint64_t none = 0;
  // A link of zero is written back as zero, so an empty place keeps its position in the list.
  EXPECT_TRUE(LoadAndCompare<CDataClipControl>(ByteWriter() << 2 << 2 << 1 << none << 1 << true << 1
                                                            << StoredClip(40, 0)));
  EXPECT_TRUE(LoadAndCompare<CDataSwitcherControl>(ByteWriter() << 1 << 1 << 1 << none << 1 << 1 << 0 << 40
                                                                << 1 << 0 << 3));
  EXPECT_TRUE(LoadAndCompare<CDataSelectorControl>(ByteWriter() << 2 << 0 << 2 << none << none));

  const Bytes level = (ByteWriter() << ControlLevels() << 1 << 0 << 1 << 1 << 0 << 40 << 1 << 0 << 1 << u'a'
                                    << 2 << u'b' << u'c')
                          .bytes;
  const auto description = LoadControl<CDataDescriptionControl>(level);
  ASSERT_TRUE(description);
  EXPECT_TRUE(description->Keys.at(0).ID == u"a" && description->Keys.at(0).Description == u"bc");
  EXPECT_EQ(description->GetEndTime(), 40);
  EXPECT_FALSE(description->IsDataControl());
}

}  // namespace
}  // namespace QV
