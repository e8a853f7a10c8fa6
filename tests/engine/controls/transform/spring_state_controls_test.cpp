/*
 * Checks how keys that switch springs on and off become a state and a weight. GetSpringActivity
 * does the calculation for a list of keys; CSpringStateKeyControl applies it to the CSpringData it
 * is added to, and CSpringStateClipControl picks one of several such sources by the clip that is
 * playing. Times given to the clip control are turned into times within the clip before the keys
 * are looked up.
 */
#include "engine/controls/transform/spring_state_controls.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/spring_control.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using enum ESpringState;

using Keys = std::vector<CSpringKey>;

CSpringKey Key(Time time, bool on, Time range) {
  CSpringKey key;
  key.Time = time;
  key.On = on;
  key.TransitionRange = range;
  return key;
}

CPointer<CSpringStateKeyControl> MakeSource(const Keys& keys) {
  auto control = MakeObject<CSpringStateKeyControl>();
  control->WeightKeys = keys;
  return control;
}

// An on key ends its fade at its time, an off key starts its fade there: on at 1000 with a range
// of 1000 gives 0.5 at 500, off at 1000 with a range of 500 gives 0.5 at 1250. A first off key
// fades from weight 1 as SPS_INITIAL_OFF. In the list with both, the fade to 4000 would start at
// 2500 but has to wait until 3000, so 3250 gives 250 / 1000.
TEST(SpringState, FadesBetweenItsKeys) {
  const Keys on{Key(1000, true, 1000)}, off{Key(1000, false, 500)};
  const Keys both{Key(0, true, 0), Key(2000, false, 1000), Key(4000, true, 1500), Key(6000, false, 0)};
  const Keys offTwice{Key(0, true, 0), Key(1000, false, 200), Key(2000, false, 400)};
  const struct {
    const Keys& keys;
    Time time;
    ESpringState state;
    float weight;
  } cases[] = {
      {{}, 0, SPS_NOT_SET, 0},
      {on, -1, SPS_NOT_SET, 0},
      {on, 0, SPS_NORMAL, 0},
      {on, 500, SPS_NORMAL, 0.5f},
      {on, 1000, SPS_NORMAL, 1},
      {on, 9000, SPS_NORMAL, 1},
      {off, 999, SPS_NOT_SET, 0},
      {off, 1000, SPS_INITIAL_OFF, 1},
      {off, 1250, SPS_INITIAL_OFF, 0.5f},
      {off, 1501, SPS_NORMAL, 0},
      {both, 1999, SPS_NORMAL, 1},
      {both, 2500, SPS_NORMAL, 0.5f},
      {both, 3000, SPS_NORMAL, 0},
      {both, 3250, SPS_NORMAL, 0.25f},  // fading in starts where fading out ends
      {both, 4000, SPS_NORMAL, 1},
      {both, 6000, SPS_NORMAL, 0},
      {both, 6001, SPS_NORMAL, 0},
      {offTwice, 1100, SPS_NORMAL, 0.5f},
      {offTwice, 1500, SPS_NORMAL, 0},
      {offTwice, 2100, SPS_NORMAL, 0},  // it was off before
  };
  for (const auto& [keys, time, state, weight] : cases) {
    const SpringActivity activity = GetSpringActivity(time, keys);
    EXPECT_EQ(activity.State, state) << keys.size() << " keys at " << time;
    EXPECT_FLOAT_EQ(activity.ActiveWeight, weight) << keys.size() << " keys at " << time;
  }
}

TEST(SpringState, WritesItsWeightIntoTheSet) {
  const auto springs = MakeObject<CSpringData>();
  const auto control = MakeSource({Key(1000, false, 500), Key(3000, true, 1000)});
  EXPECT_EQ(control->ApplyTransform(), QV_E_INVALIDARG);
  ASSERT_EQ(springs->AddControl(control), QV_S_OK);
  // Fading in runs from 2000 to 3000, hence 0.5 at 2500. At 1250 the keys are in their initial
  // fade out, which the set gets as 0 and not as a fraction. Going back in time also shows that
  // the earlier 0.5 does not linger.
  const std::pair<Time, float> cases[] = {{2500, 0.5f}, {1250, 0}, {4000, 1}, {0, 0}};
  for (const auto& [time, weight] : cases) {
    ASSERT_EQ(springs->UpdateControls(time), QV_S_OK);
    EXPECT_EQ(springs->ActiveWeight, weight) << time;
  }
  // An inactive control no longer writes the 1 that it gave at 4000 above.
  control->Active = false;
  ASSERT_EQ(springs->UpdateControls(4000), QV_S_OK);
  EXPECT_EQ(springs->ActiveWeight, 0);
}

TEST(SpringState, BlendsNeighbouringClips) {
  const auto clips = MakeObject<CSpringStateClipControl>();
  EXPECT_EQ(clips->UpdateControls(0), QV_S_FALSE);
  ASSERT_EQ(clips->AddSource(MakeSource({Key(0, true, 0), Key(1000, true, 0)}), false), QV_S_OK);
  ASSERT_EQ(clips->AddSource(MakeSource({Key(0, false, 400), Key(1000, false, 0)}), true), QV_S_OK);
  ASSERT_EQ(clips->AddSource(MakeSource({Key(500, true, 500), Key(1000, true, 0)}), false), QV_S_OK);
  clips->Clips.resize(3);
  for (int32_t i = 0; i < 3; ++i) {
    clips->Clips[i].ClipID = i;
    clips->Clips[i].Time = 2000 * i;
  }
  // The clips start at 0, 2000 and 4000. 2100 is 100 into the second, whose fade out over 400 has
  // 0.75 left; here the initial fade does count, as a clip that was on comes before it. 4250 is
  // 250 into the third, halfway through its fade in.
  const std::pair<Time, float> cases[] = {{500, 1}, {2100, 0.75f}, {2300, 0.25f}, {3900, 0}, {4250, 0.5f}};
  for (const auto& [time, weight] : cases) {
    ASSERT_EQ(clips->UpdateControls(time), QV_S_OK);
    EXPECT_FLOAT_EQ(clips->ActiveWeight, weight) << time;
  }

  const auto loaded = SaveAndLoad(clips.Get());
  ASSERT_TRUE(loaded);
  // The second argument of AddSource comes back as these flags, in the order of the sources.
  EXPECT_EQ(loaded->ControlStatic, (std::vector<uint8_t>{0, 1, 0}));
  ASSERT_EQ(loaded->UpdateControls(2100), QV_S_OK);
  EXPECT_FLOAT_EQ(loaded->ActiveWeight, 0.75f);
  EXPECT_TRUE(loaded->MarkIfInIdSet({loaded->ChannelList[1]->KestID}));

  clips->Clips[2].ClipID = 9;  // no such source
  // A clip without a source does not make the update fail; it leaves the state unset.
  EXPECT_EQ(clips->UpdateControls(4250), QV_S_OK);
  EXPECT_EQ(clips->State, SPS_NOT_SET);
}

}  // namespace
}  // namespace QV
