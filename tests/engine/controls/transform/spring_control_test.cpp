/*
 * Checks springs that let nodes lag behind their parents and the set that steps them together. The
 * fixture hangs two springs below a root that tests move by hand; updating the nodes at rising
 * times makes the springs swing, and the world positions along X show how far they have got. Time
 * matters throughout: a first update or a step back puts the springs to rest, later ones move them
 * on. Other tests change, copy, save or release members of the set and check which springs still
 * count as roots of a chain.
 */
#include "engine/controls/transform/spring_control.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/spring_state_controls.h"
#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "tests/engine/controls/scene.h"
#include "tests/engine/core/copies.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

// A root that moves, a node on a spring below it and another one below that.
struct SpringChain : testing::Test {
  // The set's weight is 1, so the springs show in full. The upper control joins the set before the
  // lower one, and chains depend on that order. At rest each node is one unit from its parent, so
  // the nodes start at x = 1 and x = 2.
  SpringChain() {
    CSpringData::IsPlaying = true;
    springs->ActiveWeight = 1;
    for (const auto& [node, control] : {std::pair{upper, first}, std::pair{lower, second}}) {
      node->Basis.Translate = {1, 0, 0};
      control->K = 1e-4f;
      control->Damp = 4e-3f;
      control->Mass = 1;
      control->MaxLength = 5;
      control->nMoveActivity = 100;
      control->SpringData = springs;
      springs->AddMember(control);
      EXPECT_EQ(node->AddControl(control), QV_S_OK);
    }
    EXPECT_EQ(root->AddChild(upper), QV_S_OK);
    EXPECT_EQ(upper->AddChild(lower), QV_S_OK);
  }
  // Both values are static and would outlive the fixture, so they are put back for the tests that
  // follow.
  ~SpringChain() override {
    CSpringData::IsPlaying = false;
    CSpringData::PlayStartTime = 0;
  }

  void Update(Time time) {
    // The upper node goes first because the lower one is placed from its world matrix.
    for (CNode* node : {upper.Get(), lower.Get()}) ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
  }
  // Writes the world matrix directly; Update leaves the root out, so the value stays until the
  // next call.
  void MoveRoot(float x) { root->WorldMatrix.SetTranslation({x, 0, 0}); }
  float X(const CPointer<CNode>& node) const { return node->WorldMatrix.Translation().x; }

  CPointer<CNode> root = MakeObject<CNode>(), upper = MakeObject<CNode>(), lower = MakeObject<CNode>();
  CPointer<CSpringControl> first = MakeObject<CSpringControl>(), second = MakeObject<CSpringControl>();
  CPointer<CSpringData> springs = MakeObject<CSpringData>();
};

// Steps copies of both springs by hand, with the result for the upper one as the mount of the
// lower one, and expects the nodes to agree at every step.
TEST_F(SpringChain, SwingsAsItsSpringsDoOneByOne) {
  Spring upperSpring = *first, lowerSpring = *second;
  SpringMount mount;
  mount.Basis = upper->Basis;
  CWorldParts above = ResetSpring(upperSpring, mount);
  static_cast<void>(ResetSpring(lowerSpring, {lower->Basis, above, 0}));
  Update(0);
  EXPECT_EQ(X(lower), 2);
  MoveRoot(3);
  // The mount takes the shift after the reset, so the copies start from the old place and are
  // drawn to the new one, just as the nodes are.
  mount.Parent.WorldMatrix = root->WorldMatrix;
  for (Time time = 20; time <= 10000; time += 20) {
    Update(time);
    above = StepSpring(upperSpring, mount, 20);
    const CWorldParts below = StepSpring(lowerSpring, {lower->Basis, above, 0}, 20);
    ASSERT_FLOAT_EQ(X(upper), above.WorldMatrix.Translation().x) << time;
    ASSERT_NEAR(X(lower), below.WorldMatrix.Translation().x, 1e-5f) << time;
    if (time == 60) {
      EXPECT_LT(X(lower), 3);  // it lags behind
    }
  }
  // In the end the lag is gone and the distances add up: 3 + 1 + 1.
  EXPECT_NEAR(X(lower), 5, 1e-3f);
}

TEST_F(SpringChain, RestsUnlessItPlays) {
  Update(0);
  MoveRoot(3);
  Update(20);
  // The first step after a reset doesn't move the node yet. A second update at the same time must
  // not step the spring either.
  EXPECT_EQ(X(upper), 1);
  Update(20);  // no time has gone by
  EXPECT_EQ(X(upper), 1);
  Update(40);
  EXPECT_GT(X(upper), 1);
  EXPECT_LT(X(upper), 3);
  Update(30);  // back in time
  // Going back in time puts the spring to rest at once: the root's 3 and the node's own 1.
  EXPECT_EQ(X(upper), 4);

  CSpringData::IsPlaying = false;
  MoveRoot(6);
  Update(300);
  EXPECT_EQ(X(upper), 7);
  // While nothing plays, the node follows the root but keeps the basis taken at the start, so it
  // stays at 6 + 1. The update at the play start takes the new basis in and gives 6 + 2.
  upper->Basis.Translate = {2, 0, 0};
  Update(400);  // as it was at the start
  EXPECT_EQ(X(upper), 7);
  CSpringData::PlayStartTime = 500;
  Update(500);
  EXPECT_EQ(X(upper), 8);
}

TEST_F(SpringChain, ShowsAsMuchOfTheSpringsAsItsControlsSay) {
  const auto state = MakeObject<CSpringStateKeyControl>();
  state->WeightKeys.resize(1);
  // Halfway to this key the weight is 0.5. The spring itself is still at 1 and the rest place is
  // 5, so the node shows their mean, 3.
  state->WeightKeys[0].Time = 1000;
  ASSERT_EQ(springs->AddControl(state), QV_S_OK);
  Update(0);
  MoveRoot(4);
  Update(500);
  EXPECT_EQ(springs->ActiveWeight, 0.5f);
  EXPECT_FLOAT_EQ(X(upper), (5 + 1) / 2.0f);
  state->WeightKeys.clear();
  Update(600);
  EXPECT_EQ(springs->ActiveWeight, 0);
  EXPECT_FLOAT_EQ(X(upper), 5);  // at rest

  first->Active = false;
  EXPECT_EQ(first->UpdateControls(700), QV_S_FALSE);
}

TEST_F(SpringChain, StepsEachChainFromItsRoot) {
  // StepRoot answers QV_S_OK for a control that begins a chain and QV_S_FALSE for one that hangs
  // from another.
  EXPECT_EQ(springs->StepRoot(0, *first), QV_S_OK);
  EXPECT_EQ(springs->StepRoot(0, *second), QV_S_FALSE);
  // A control that stands before that of its parent hangs from nothing.
  springs->RemoveControl(first);
  // Removing and adding again moves the first control behind the second in the set, without any
  // change to the nodes.
  springs->AddMember(first);
  EXPECT_EQ(springs->StepRoot(20, *first), QV_S_OK);
  EXPECT_EQ(springs->StepRoot(20, *second), QV_S_OK);
}

TEST_F(SpringChain, TakesInAndLetsGoWhatIsBoundWhileItPlays) {
  // Takes the control off the node from both ends. The fixture still holds it, so it outlives this
  // and can be bound again.
  const auto release = [this] {
    upper->Controls = nullptr;
    ASSERT_EQ(first->SetTarget(nullptr), QV_S_OK);
  };
  release();
  EXPECT_EQ(springs->StepRoot(0, *second), QV_S_OK);
  // The flag is cleared by hand so that the chains must be sorted anew because of the binding
  // alone. At the end it must still be false, since letting go of a target is no change to the
  // set.
  springs->Modified = false;
  ASSERT_EQ(upper->AddControl(first), QV_S_OK);
  EXPECT_EQ(springs->StepRoot(0, *second), QV_S_FALSE);
  Update(0);
  MoveRoot(3);
  for (const Time time : {20, 40, 60}) Update(time);
  EXPECT_GT(X(upper), 1);
  EXPECT_LT(X(upper), 4);

  release();
  EXPECT_EQ(springs->StepRoot(80, *second), QV_S_OK);
  EXPECT_FALSE(springs->Modified);
}

TEST_F(SpringChain, KeepsNoMemberThatIsGone) {
  CPointer<CBase> copy;
  ASSERT_EQ(springs->CreateCopy(copy), QV_S_OK);
  // The copied set lists the same two controls, so it has to notice as well when one of them goes.
  auto& others = dynamic_cast<CSpringData&>(*copy);
  EXPECT_EQ(others.Members.size(), 2u);
  upper->RemoveAllChildren();
  // The child list, the node handle and the control handle all have to go before the second
  // control is released; being listed in a set doesn't keep it alive.
  lower = nullptr;
  second = nullptr;
  EXPECT_EQ(upper->UpdateControls(0), QV_S_OK);
  EXPECT_EQ(others.StepRoot(0, *first), QV_S_OK);
  EXPECT_FALSE(SaveRoot(root).empty());
  EXPECT_EQ(springs->Members.size(), 1u);
}

// The copy's set still lists the first spring, which hangs from nothing there.
TEST_F(SpringChain, SwingsInACopyOfItsLowerPart) {
  const CPointer<CNode> copy = CloneOf(*lower);
  ASSERT_EQ(upper->AddChild(copy), QV_S_OK);
  for (Time time = 0; time <= 100; time += 20) {
    Update(time);
    ASSERT_EQ(copy->UpdateControls(time), QV_S_OK);
    // The root moves after the first updates, so that both springs are reset at the old place and
    // then swing.
    MoveRoot(3);
  }
  EXPECT_GT(X(copy), 2);
  // At rest the copy would be one unit past the upper node; staying under 0.9 shows that it lags
  // behind its parent too.
  EXPECT_LT(X(copy), X(upper) + 0.9f);
}

TEST_F(SpringChain, SwingsOnWhenItsRootGoes) {
  EXPECT_EQ(springs->StepRoot(0, *second), QV_S_FALSE);
  // This drops the node's hold and the fixture's together, which releases the first control. The
  // second then begins a chain of its own.
  upper->Controls = first = nullptr;
  EXPECT_EQ(springs->StepRoot(0, *second), QV_S_OK);
}

// Loading and releasing these took time by the square of their number.
TEST_F(SpringChain, MayListItsMembersOverAndOver) {
  RegisterCoreClasses();
  RegisterTransformClasses();
  // With the two entries from the fixture this makes 300,002 for two controls.
  for (CSpringControl* control : {first.Get(), second.Get()})
    springs->Members.insert(springs->Members.end(), 150'000, control);
  EXPECT_TRUE(SaveAndLoad(root.Get()));
}

TEST_F(SpringChain, IsClonedAndStoredWithItsSet) {
  RegisterCoreClasses();
  RegisterTransformClasses();
  const auto check = [this](CNode* scene) {
    ASSERT_TRUE(scene);
    auto& node = dynamic_cast<CNode&>(*scene->GetChild(0));
    auto& control = dynamic_cast<CSpringControl&>(*node.GetFirstControl());
    ASSERT_TRUE(control.SpringData);
    EXPECT_NE(control.SpringData, springs);
    ASSERT_EQ(control.SpringData->Members.size(), 2u);
    // The new set must list the new control and not the one it was copied from; otherwise stepping
    // it would move the springs of the original.
    EXPECT_EQ(control.SpringData->Members[0], &control);
    EXPECT_EQ(control.SpringData->StepRoot(0, control), QV_S_OK);
    EXPECT_EQ(control.K, first->K);
    EXPECT_EQ(control.SpringRatio, 0.3f);
  };
  first->SpringRatio = 0.3f;
  check(SaveAndLoad(root.Get()));
  check(CloneOf(*root));
}

TEST(SpringControl, LoadsOldLayouts) {
  SpringSettings settings;
  settings.K = 7;
  settings.SpringType = ESpringType::ST_Angle;
  // Expected ratios for each minor. The spring ratio is read from minor 3 on and the mass ratio
  // from minor 5 on; before that fixed values stand in. From minor 6 on the stored numbers are
  // taken as percent, so the same 20 and 40 give 0.2 and 0.4.
  const struct {
    int minor;
    float spring, mass;
  } cases[] = {{0, 100, 100}, {1, 100, 100}, {2, 100, 1},     {3, 20, 1},
               {4, 20, 1},    {5, 20, 40},   {6, 0.2f, 0.4f}, {7, 0.2f, 0.4f}};
  for (const auto& [minor, spring, mass] : cases) {
    ByteWriter levels;
    levels << TransformLevels() << 2 << minor;
    if (minor >= 6) {
      if (minor == 6) levels << 0 << 0;
      levels << settings << 20.f << 30.f << 40.f;
      if (minor == 7) levels << uint64_t{0};
    } else {
      if (minor == 0) levels << 1 << 9 << 1 << 9;
      if (minor < 4) levels << 1 << 9;
      else levels << 1 << 9 << 9;
      // Two sets of settings are stored here and the first one must win: its K of 7 is checked
      // below.
      levels << 2 << settings << SpringSettings();
      if (minor >= 3) levels << 20.f << 30.f;
      if (minor == 5) levels << 40.f;
    }
    const auto control = LoadControl<CSpringControl>(levels.bytes);
    ASSERT_TRUE(control) << minor;
    EXPECT_EQ(control->K, 7) << minor;
    EXPECT_EQ(control->SpringType, ESpringType::ST_Angle) << minor;
    EXPECT_FLOAT_EQ(control->SpringRatio, spring) << minor;
    EXPECT_FLOAT_EQ(control->MassRatio, mass) << minor;
    EXPECT_EQ(control->SlaveMode, minor < 6 ? ESlaveMode::SM_CURRENT_WORLD : ESlaveMode::SM_DEFAULT_BASIS);
  }
}

}  // namespace
}  // namespace QV
