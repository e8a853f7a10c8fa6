/*
 * Checks two controls that change a node's own transform: one adds a fixed rotation to it, the
 * other pulls it towards a destination node by a weight taken from keys. The second has a fixture
 * in which parent and destination stand apart in the world, so results are compared both in the
 * parent's space and in the world. Further tests cover its plane constraint, how its link to the
 * destination is replaced, and older byte layouts.
 */
#include <gtest/gtest.h>

#include "engine/controls/transform/blink_control.h"
#include "engine/controls/transform/rts_offset_control.h"
#include "engine/core/math/angle.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

TEST(OffsetControl, TurnsItsTargetFurther) {
  const auto node = MakeObject<CNode>();
  const auto control = MakeObject<CRTSOffsetControl>();
  ASSERT_EQ(node->AddControl(control), QV_S_OK);
  node->Basis.Translate = {1, 2, 3};
  ASSERT_EQ(node->UpdateControls(0), QV_S_OK);
  // Without offsets the local transform must equal the basis exactly.
  EXPECT_EQ(node->Local, (CRts{1, {1, 1, 1}, {}, {}, {1, 2, 3}}));

  control->RotateOffset = {PI / 2, 0, PI / 2};
  ASSERT_EQ(node->UpdateControls(0), QV_S_OK);
  const CQuaternion q = node->Local.Rotate;  // about Z, then X of the turned object
  // Two quarter turns multiply to a quaternion whose parts are all cos 45° * sin 45° = 0.5 or the
  // like. In the other order one part would change its sign, so this fixes the order of the axes
  // as well.
  for (const auto& [value, expected] : {std::pair{q.x, 0.5f}, {q.y, 0.5f}, {q.z, 0.5f}, {q.w, 0.5f}})
    EXPECT_NEAR(value, expected, 1e-6f);
}

class Blink : public testing::Test {
 protected:
  // Seen from the parent the destination is at (10, 0, 0), as both stand at z = 100. The weight
  // rises from 0 at time 0 to 1 at 1000.
  Blink() {
    EXPECT_EQ(parent->AddChild(node), QV_S_OK);
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    parent->WorldMatrix.SetTranslation({0, 0, 100});
    destination->WorldMatrix.SetTranslation({10, 0, 100});
    destination->Name = u"there";
    control->Dst = destination;
    control->Offset = CQuaternion::MakeRotationAxis(Vector::UNIT_Z, PI / 2);
    control->Keys = {{0, 0, {}}, {1000, 1, {}}};
  }
  void Evaluate(Time time) { EXPECT_EQ(node->UpdateControls(time), QV_S_OK); }

  const CPointer<CNode> parent = MakeObject<CNode>(), node = MakeObject<CNode>(),
                        destination = MakeObject<CNode>();
  const CPointer<CBlinkControl> control = MakeObject<CBlinkControl>();
};

// The weight scales both way and turn: at 500 the node is at x = 5 and has made half of its
// quarter turn, so z of the quaternion is sin(PI / 8). Local z stays 0 while world z is 100, so
// the pull has to be brought back into the parent's space.
TEST_F(Blink, PullsItsTargetByWeight) {
  const std::pair<Time, float> cases[] = {{-10, 0}, {500, 0.5f}, {1000, 1}, {2000, 1}};
  for (const auto& [time, weight] : cases) {
    Evaluate(time);
    EXPECT_NEAR(node->Local.Translate.x, 10 * weight, 1e-5f) << time;
    EXPECT_NEAR(node->Local.Translate.z, 0, 1e-5f) << time;
    EXPECT_NEAR(node->Local.Rotate.z, std::sin(PI / 4 * weight), 1e-6f) << time;
    EXPECT_NEAR(node->WorldMatrix.Translation().z, 100, 1e-4f) << time;
  }
  control->Keys[1].TransitionType = ETransitionType::TT_EASE_IN;
  Evaluate(500);
  // Easing in squares the fraction: 0.5 becomes 0.25, and 10 * 0.25 is 2.5.
  EXPECT_NEAR(node->Local.Translate.x, 2.5f, 1e-5f);
}

TEST_F(Blink, KeepsItsTargetAboveThePlane) {
  // Without keys there is no pull, so the constraint is tested alone. It lifts y from -3 to 0,
  // leaves 4 as it is and touches neither x nor z.
  control->Keys.clear();
  control->Contraint = true;
  const std::pair<float, float> cases[] = {{-3, 0}, {4, 4}};
  for (const auto& [y, expected] : cases) {
    node->Basis.Translate = {1, y, 2};
    ASSERT_EQ(node->UpdateControls(0), QV_S_OK);
    EXPECT_NEAR(node->Local.Translate.x, 1, 1e-4f);
    EXPECT_NEAR(node->Local.Translate.y, expected, 1e-4f);
    EXPECT_NEAR(node->Local.Translate.z, 2, 1e-4f);
  }
}

TEST_F(Blink, FollowsItsDestinationByMapAndByName) {
  const auto other = MakeObject<CNode>();
  // The map replaces the link directly. Below, the name decides instead: the link moves to the
  // node called "there" under the given root, and a null root is refused.
  ASSERT_EQ(CBase::RemapReferencesInTree(node, {{destination, other}}), QV_S_OK);
  EXPECT_EQ(control->Dst, other);
  control->Dst = destination;
  const auto root = MakeObject<CNode>(), namesake = MakeObject<CNode>();
  namesake->Name = u"there";
  ASSERT_EQ(root->AddChild(namesake), QV_S_OK);
  EXPECT_EQ(node->ResolveNames(nullptr), QV_E_INVALIDARG);
  ASSERT_EQ(node->ResolveNames(root), QV_S_OK);
  EXPECT_EQ(control->Dst, namesake);

  // Through the linked object the depth goes one above the 3 handed in.
  DepthCounter depth = 3;
  EXPECT_EQ(control->RaiseLinkedDataUpdateDepth(0, depth), QV_S_OK);
  EXPECT_EQ(depth, 4);
}

TEST_F(Blink, LoadsOldLayouts) {
  for (const int minor : {0, 1, 2, 3}) {
    ByteWriter levels;
    // Minor 0 has no offset, which then loads as no rotation. Minor 1 writes w first and the later
    // ones write it last, so both quaternions below must load as the same one.
    levels << ControlLevels() << 2 << 1 << false << 1 << minor << uint64_t{0};
    if (minor == 1) levels << CQuaternion{0.5f, 0.1f, 0.2f, 0.3f};
    if (minor > 1) levels << CQuaternion{0.1f, 0.2f, 0.3f, 0.5f};
    levels << true << CMatrix4();
    // Older times are floats, and 9.5 must round up to the 10 that newer layouts hold as an
    // integer.
    if (minor < 2) levels << 1 << 9.5f;
    else levels << 1 << 10;
    // Weights and transition types follow in lists of their own, each with its count, and must end
    // up in the one key.
    levels << 1 << 0.5f << 1 << 3;
    const auto loaded = LoadControl<CBlinkControl>(levels.bytes);
    ASSERT_TRUE(loaded) << minor;
    EXPECT_EQ(loaded->SlaveMode, ESlaveMode::SM_CURRENT_WORLD);
    EXPECT_EQ(loaded->Offset, minor ? (CQuaternion{0.1f, 0.2f, 0.3f, 0.5f}) : CQuaternion()) << minor;
    ASSERT_EQ(loaded->Keys.size(), 1u) << minor;
    EXPECT_EQ(loaded->Keys[0].Time, 10) << minor;
    EXPECT_EQ(loaded->Keys[0].TransitionType, ETransitionType::TT_EASE_IN) << minor;
  }
}

}  // namespace
}  // namespace QV
