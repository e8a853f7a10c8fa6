/*
 * Checks the base of the animation controls and the helpers that turn a time into keys and
 * fractions. CNotingControl stands in for a real control and counts how often it is applied. The
 * control tests cover the links between a node, the chain of controls behind it and the lists a
 * control belongs to, through adding, cloning, assigning and loading. The tests of CClipKey,
 * EaseValue and the key searches need no node and work with plain numbers.
 */
#include "engine/core/animation/control.h"

#include <gtest/gtest.h>

#include "engine/core/animation/clip_key.h"
#include "engine/core/animation/data_control.h"
#include "engine/core/animation/key_search.h"
#include "engine/core/class_factory.h"
#include "engine/core/record.h"
#include "engine/core/spatial/node.h"
#include "tests/engine/core/content.h"
#include "tests/engine/core/copies.h"

namespace QV {
namespace {

using namespace Testing;

// Notes when it is evaluated and when it writes.
class CNotingControl : public Stored<CNotingControl, CDataControl, "CNotingControl", 1, 0> {
 public:
  std::vector<CClipKey> Keys;
  int Applied = 0;

  // The base goes first, then the level of this class, then the keys. StoresItsLevels relies on
  // the keys being the last bytes of the file.
  void Transfer(Record& record) override {
    CDataControl::Transfer(record);
    record.Level(Info);
    record.Keys(Keys);
  }
  Result ApplyControls(Time time) override { return ApplySubControls(time); }
  // Counts even when the control is not Active, which lets a test see whether the node passes over
  // inactive ones.
  Result ApplyData() override {
    ++Applied;
    return QV_S_OK;
  }
  Time GetEndTime() const override { return 1000; }
};

// Registers the class on the way, as loading and cloning tests need it by name and may run alone.
CPointer<CNotingControl> MakeControl() {
  GetClassFactoryMap().Register("CNotingControl", &CreateObject<CNotingControl>);
  return MakeObject<CNotingControl>();
}

TEST(Control, MapsTimes) {
  const auto control = MakeControl();
  int32_t cycle = 0;
  const auto map = [&](ERepeatType repeat, Time time, Time length = 1000) {
    control->Repeat = repeat;
    return control->MapRepeatTime(time, length, cycle);
  };
  using enum ERepeatType;
  EXPECT_EQ(map(RT_CLAMP, 5000), 5000);
  // 2500 is two whole lengths and 500. A time equal to the length already belongs to the next
  // round and gives 0, while a negative time stays as it is and a length of 0 gives 0.
  EXPECT_EQ(map(RT_WRAP, 2500), 500);
  EXPECT_EQ(cycle, 2);
  EXPECT_EQ(map(RT_WRAP, 1000), 0);
  EXPECT_EQ(map(RT_WRAP, -200), -200);
  EXPECT_EQ(map(RT_WRAP, 5, 0), 0);
  // Odd rounds run backwards: 1250 is 250 into round 1 and gives 1000 - 250, while 2250 is 250
  // into round 2 and gives 250.
  EXPECT_EQ(map(RT_CYCLE, 1250), 750);
  EXPECT_EQ(map(RT_CYCLE, 2250), 250);
  control->Frequency = 0.5f;
  // Half of 3 is 1.5, and halves are rounded away from zero on both sides. The end time is scaled
  // the other way: 1000 / 0.5.
  EXPECT_EQ(control->ScaleTime(3), 2);
  EXPECT_EQ(control->ScaleTime(-3), -2);
  EXPECT_EQ(control->GetScaledEndTime(), 2000);
}

TEST(Control, HasOneTargetThatItsListControlsShare) {
  const auto a = MakeObject<CNode>(), b = MakeObject<CNode>();
  const auto channel = MakeControl(), list = MakeControl();
  EXPECT_EQ(channel->SetTarget(a), QV_S_OK);
  EXPECT_EQ(channel->SetTarget(a), QV_S_FALSE);
  // A target has to be cleared before another one can be set; setting the same one again is
  // harmless and reported as QV_S_FALSE.
  EXPECT_EQ(channel->SetTarget(b), QV_E_BADFORMAT);
  EXPECT_EQ(channel->SetTarget(nullptr), QV_S_OK);

  EXPECT_EQ(channel->AddParentObject(list), QV_S_OK);
  EXPECT_EQ(channel->AddParentObject(list), QV_E_BADFORMAT);
  ASSERT_EQ(list->SetTarget(a), QV_S_OK);
  // While a list control has the target a, the channel can be given a but neither another target
  // nor none, and says so without an error.
  EXPECT_EQ(channel->SetTarget(b), QV_S_FALSE);
  EXPECT_EQ(channel->SetTarget(a), QV_S_OK);
  EXPECT_EQ(channel->SetTarget(nullptr), QV_S_FALSE);
  EXPECT_EQ(channel->RemoveParentObject(list), QV_S_OK);
  EXPECT_EQ(channel->RemoveParentObject(list), QV_E_BADFORMAT);

  std::vector<CPointer<CControl>> lists(CControl::MOST_PARENTS + 1);
  for (CPointer<CControl>& entry : lists) {
    entry = MakeControl();
    // The channel left its list above, so it starts with no parents: MOST_PARENTS of them fit and
    // the one after that is refused.
    EXPECT_EQ(channel->AddParentObject(entry), &entry == &lists.back() ? QV_E_OUTOFRANGE : QV_S_OK);
  }
  channel->ParentObject.clear();

  // Whatever its list controls say, it never keeps a target that is gone.
  auto target = MakeObject<CNode>();
  // The links are set directly, past SetTarget. The list still has the target a, which above kept
  // the channel from giving up its target; the end of the node must clear Object all the same.
  target->Controls = channel;
  channel->Object = target;
  ASSERT_EQ(channel->AddParentObject(list), QV_S_OK);
  target = nullptr;
  EXPECT_FALSE(channel->Object);
}

TEST(Control, StandsInItsTargetsChain) {
  const auto node = MakeObject<CNode>();
  const auto a = MakeControl(), b = MakeControl(), c = MakeControl(), d = MakeControl();
  EXPECT_EQ(node->AddControl(nullptr), QV_E_INVALIDARG);
  EXPECT_EQ(node->AddControl(b), QV_S_OK);
  EXPECT_EQ(node->AddControl(b), QV_E_INVALIDARG);
  // The first argument is the control already in the chain, the second the one to insert.
  EXPECT_EQ(node->InsertControlBefore(b, a), QV_S_OK);
  EXPECT_EQ(node->AddControl(d), QV_S_OK);
  EXPECT_EQ(node->InsertControlAfter(b, c), QV_S_OK);
  std::vector<CControl*> chain;
  for (CControl* control = node->GetFirstControl(); control; control = control->NextControl)
    chain.push_back(control);
  EXPECT_EQ(chain, (std::vector<CControl*>{a, b, c, d}));
  ReleaseList released;
  EXPECT_EQ(a->AssignTo(c, released), QV_E_INVALIDARG);  // or c would stand behind itself

  const auto stranger = MakeControl(), other = MakeControl();
  // The stranger is not in the chain, so there is no place beside it; the two calls report this
  // with different errors.
  EXPECT_EQ(node->InsertControlAfter(stranger, other), QV_E_INVALIDARG);
  EXPECT_EQ(node->InsertControlBefore(stranger, other), QV_E_BADFORMAT);
  // A control brings along what is linked behind it. Here that is b, which the node already has,
  // so adding it would put b in the chain twice.
  EXPECT_EQ(other->SetNextControl(b), QV_S_OK);
  EXPECT_EQ(node->AddControl(other), QV_E_INVALIDARG);
  EXPECT_EQ(other->SetNextControl(nullptr), QV_S_OK);

  b->Active = false;  // which the control itself heeds
  EXPECT_EQ(node->ApplyControls(0), QV_S_OK);
  // The node applies its four controls, b included, and leaves it to them to act on Active.
  EXPECT_EQ(a->Applied + b->Applied + c->Applied + d->Applied, 4);
  std::set<CTamor*> controlled;
  EXPECT_EQ(node->CollectDataControlledObjects(controlled), QV_S_OK);
  EXPECT_EQ(controlled.count(node), 1u);

  CPointer<CBase> clone;
  PointerMap map;
  // The clone must have a chain of its own, with targets that point to the clone and not back to
  // the node.
  ASSERT_EQ(node->CloneWithMap(clone, map), QV_S_OK);
  int count = 0;
  for (CControl* control = dynamic_cast<CNode&>(*clone).GetFirstControl(); control;
       control = control->NextControl) {
    EXPECT_EQ(control->Object, clone);
    ++count;
  }
  EXPECT_EQ(count, 4);
}

// As a host undoes what has been done to a control.
TEST(Control, GivesItsTargetToWhatAnAssignmentPutsBehindIt) {
  const auto node = MakeObject<CNode>();
  for (int i = 0; i < 4; ++i) ASSERT_EQ(node->AddControl(MakeControl()), QV_S_OK);
  CControl* second = node->Controls->NextControl;
  // Cloning a control clones what is linked behind it too, here the third and fourth, and these
  // copies have no target yet.
  const auto saved = CloneOf(*second);
  EXPECT_FALSE(saved->NextControl->Object);
  // The second round assigns the same saved state over a chain that was already restored from it.
  // The count of 4 is the first control, the second and the two behind it.
  for (int undone = 0; undone < 2; ++undone) {
    ReleaseList released;
    ASSERT_EQ(saved->AssignTo(second, released), QV_S_OK);
    int count = 0;
    for (const CControl* control = node->Controls; control; control = control->NextControl, ++count)
      EXPECT_EQ(control->Object, node) << count;
    EXPECT_EQ(count, 4);
  }
}

TEST(Control, LoadsItsLinksAndOldLayouts) {
  const auto node = MakeObject<CNode>();
  const auto control = MakeControl();
  control->Priority = 3;
  ASSERT_EQ(node->AddControl(control), QV_S_OK);
  const auto loaded = SaveAndLoad(node.Get());
  ASSERT_TRUE(loaded && loaded->GetFirstControl());
  EXPECT_EQ(loaded->GetFirstControl()->Object, loaded);
  EXPECT_EQ(loaded->GetFirstControl()->Priority, 3);

  // Builds a file with a single record in which the control's own level has the given minor
  // version and fields. The levels of the classes above and below it stay the same, and the last 0
  // is an empty list of keys.
  const auto load = [](int minor, const Bytes& fields) {
    ByteWriter levels;
    levels << 2 << 1 << uint64_t{0} << uint64_t{0} << uint64_t{0} << 2 << minor << fields << 2 << 0 << 1 << 0
           << 0;
    const Bytes record = MakeRecord("CNotingControl", 5, levels.bytes);
    return LoadRoot<CNotingControl>(MakeFile({}, {}, {}, (ByteWriter().Name("_Root") << record).bytes));
  };
  // In minor version 0 the three numbers after the repeat type are neither priority nor weight, so
  // 7, 8 and 9 must not turn up in them.
  const auto v200 = load(0, (ByteWriter() << 1 << 7.f << 8.f << 9.f << 2.f << true << 5 << 0).bytes);
  ASSERT_TRUE(v200);
  EXPECT_EQ(v200->Weight, 1);
  EXPECT_EQ(v200->Priority, 0);
  EXPECT_EQ(v200->Frequency, 2);
  EXPECT_EQ(v200->Repeat, ERepeatType::RT_WRAP);
  // From this layout 7 is read as the priority and 8 as the weight, with the frequency right
  // behind them.
  const auto v203 =
      load(3, (ByteWriter() << 1 << 7.f << 8.f << 2.f << true << uint64_t{0} << uint64_t{0} << 99).bytes);
  ASSERT_TRUE(v203);
  EXPECT_EQ(v203->Priority, 7);
  EXPECT_EQ(v203->Weight, 8);
}

// Walks its chain as soon as all links stand, as some old layouts make a class do.
class CEarlyBird : public Stored<CEarlyBird, CTamor, "CEarlyBird", 1, 0> {
 public:
  void Transfer(Record& record) override {
    CTamor::Transfer(record);
    // Runs once the links are set. AddControl has to reach the end of the chain, so a ring must be
    // refused before this is called, or the walk would not end.
    record.Later([this](const CLoadContext&) { return AddControl(MakeControl()); });
  }
};

TEST(Control, IsNeverPartOfALoadedRing) {
  RegisterClasses<CEarlyBird>();
  const auto bird = MakeObject<CEarlyBird>();
  const auto first = MakeControl(), second = MakeControl();
  bird->Controls = first;
  EXPECT_EQ(first->SetNextControl(second), QV_S_OK);
  EXPECT_TRUE(SaveAndLoad(bird.Get()));
  // Assigned directly to close the ring, which is then saved without the usual checks.
  second->NextControl = first;
  const Bytes ring = SaveUnchecked(bird);
  // The controls hold one another through these links, so the ring is opened again to let them be
  // freed.
  EXPECT_EQ(second->SetNextControl(nullptr), QV_S_OK);
  CStream stream;
  EXPECT_EQ(Load(stream, ring), QV_E_BADFORMAT);
}

TEST(ClipKey, StoresItsLevels) {
  const auto control = MakeControl();
  control->Keys.resize(1);
  const Bytes saved = SaveRoot(control);
  ByteWriter key;
  key << 1 << 1 << 0 << 0 << 1 << 0 << 0 << 50.f << 1 << 2 << 200.f << -1 << 1 << 0 << 0 << 0 << 1.f << false
      << 0.f << false << 0 << 50.f << -1;
  // 4 bytes for the number of keys, then 20 values of 4 bytes and 2 flags of 1 byte for the key.
  ASSERT_EQ(key.bytes.size(), 4u + 82u);
  EXPECT_EQ(Bytes(saved.end() - 86, saved.end()), key.bytes);

  // Every level may be as new as the key's own class, and no newer.
  for (const auto& [offset, minor, good] :
       {std::tuple{8, 2, true}, {8, 3, false}, {36, 3, false}, {36, 0, false}}) {
    // Offsets count from the number of keys. 8 is the minor version of the key's first level,
    // stored as 0, and 36 that of its third, stored as 2. Setting the latter to 0 fails, as the
    // bytes behind it are not in that older layout.
    Bytes changed = saved;
    changed[saved.size() - 86 + static_cast<size_t>(offset)] = static_cast<std::byte>(minor);
    CStream stream;
    EXPECT_EQ(Load(stream, changed).Ok(), good) << offset << " " << minor;
  }
}

TEST(ClipKey, TimesItsLoops) {
  CClipKey key;
  key.Time = 100;
  key.Padding = 200;
  key.Frequency = 2;
  key.LoopCount = 2;
  // Padding is scaled along with the clip: (1000 + 200) / 2.
  EXPECT_EQ(key.GetLoopLength(1000), 600);
  // 1500 is 1400 past the start and would be in the third loop, from 1300. With a LoopCount of 2
  // the last loop to start is the second, at 100 + 600.
  EXPECT_EQ(key.GetLoopStart(1500, 600), 700);
  EXPECT_EQ(key.GetLoopStart(2500, 600), 700);
  key.LoopCount = 0;
  // A LoopCount of 0 sets no limit: 2400 / 600 is 4 loops, so one starts at 2500 itself. A length
  // of 0 gives the time of the key and is not divided by.
  EXPECT_EQ(key.GetLoopStart(2500, 600), 2500);
  EXPECT_EQ(key.GetLoopStart(2500, 0), 100);
}

TEST(Easing, BendsFractions) {
  using enum ETransitionType;
  // A strength of 50 squares the fraction, 100 raises it to the 10th power and 1 leaves it alone.
  // The two-sided types bend each half by itself: easing in and out turns 0.25 into 0.5 * 0.5 / 2.
  // A step stays at 0 until the fraction is 1, and unknown types leave the fraction as it is.
  const struct {
    float fraction;
    ETransitionType type;
    float strength, eased;
  } cases[] = {
      {0.5f, TT_EASE_IN, 50, 0.25f},
      {0.5f, TT_EASE_OUT, 50, 0.75f},
      {0.25f, TT_EASE_IN_OUT, 50, 0.125f},
      {0.75f, TT_EASE_IN_OUT, 50, 0.875f},
      {0.25f, TT_EASE_OUT_IN, 50, 0.375f},
      {0.3f, TT_EASE_IN, 1, 0.3f},
      {0.5f, TT_EASE_IN, 100, 0.0009765625f},
      {0.999f, TT_STEP, 50, 0},
      {1, TT_STEP, 50, 1},
      {0.3f, ETransitionType{7}, 50, 0.3f},
      {0.3f, ETransitionType{-1}, 50, 0.3f},
  };
  for (const auto& [fraction, type, strength, eased] : cases) {
    EXPECT_FLOAT_EQ(EaseValue(fraction, type, strength), eased) << fraction << " " << static_cast<int>(type);
  }
}

TEST(KeySearch, FindsTheKeysAroundATime) {
  const std::vector<Time> times{0, 100, 200};
  const std::span<const Time> keys(times);
  // The match tells which way the search went from the cursor, or that the cursor was already on
  // the key. A cursor past the end, such as 9, does no harm. Outside the keys both indices are
  // those of the nearest key.
  const struct {
    Time time;
    size_t cursor;
    KeyMatch match;
    size_t previous, next;
    float fraction;
    size_t left;  // where the cursor is afterwards
  } cases[] = {
      {200, 0, KeyMatch::Forward, 2, 2, 0, 2},    {50, 2, KeyMatch::Backward, 0, 1, 0.5f, 0},
      {50, 0, KeyMatch::Forward, 0, 1, 0.5f, 0},  {100, 1, KeyMatch::OnKey, 1, 1, 0, 1},
      {-1, 2, KeyMatch::BeforeFirst, 0, 0, 0, 0}, {201, 0, KeyMatch::AfterLast, 2, 2, 0, 2},
      {100, 9, KeyMatch::Forward, 1, 2, 0, 1},
  };
  for (const auto& [time, start, match, previous, next, fraction, left] : cases) {
    // The search moves the cursor, so it gets a copy of the one in the table.
    size_t cursor = start;
    KeyInterval interval;
    EXPECT_EQ(FindTimeInterval(time, keys, cursor, interval), match) << time;
    EXPECT_EQ(interval.Previous, previous) << time;
    EXPECT_EQ(interval.Next, next) << time;
    EXPECT_EQ(interval.Fraction, fraction) << time;
    EXPECT_EQ(cursor, left) << time;
  }
  size_t index = 0;
  EXPECT_EQ(FindTimeIndex(100, keys, 2, index), KeyMatch::Backward);
  EXPECT_EQ(index, 1u);
  EXPECT_EQ(FindTimeIndex(100, keys, 0, index), KeyMatch::OnKey);
  EXPECT_EQ(FindTimeIndex(0, std::span<const Time>(), 7, index), KeyMatch::NoKeys);

  // The distance between these keys does not fit into 32 bits, so the fraction has to be worked
  // out in a wider type.
  const std::vector<Time> ends{INT32_MIN, INT32_MAX};
  KeyInterval whole;
  EXPECT_EQ(FindTimeInterval(0, std::span<const Time>(ends), index = 0, whole), KeyMatch::Forward);
  EXPECT_EQ(whole.Fraction, 0.5f);

  // Keys leave the cursor ahead.
  size_t cursor = 0;
  KeyInterval interval;
  EXPECT_EQ(FindKeyInterval(150, keys, cursor, interval), KeyMatch::Forward);
  // FindTimeInterval would leave the cursor on the key before 150, which is 1; this search leaves
  // it on the one after.
  EXPECT_EQ(cursor, 2u);
  cursor = 0;
  EXPECT_EQ(FindKeyInterval(200, keys, cursor, interval), KeyMatch::OnKey);
}

}  // namespace
}  // namespace QV
