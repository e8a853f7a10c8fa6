/*
 * Checks how a path control places a node on paths and turns it along them. The tests share a
 * scene with two straight paths and a node whose first control puts it at x = 7, so that place
 * shows wherever the path control has no say. Tests change the two keys in place, update the node
 * at a time and compare its position or axes. A finer sweep in time checks that turns run
 * smoothly, and the last test reads older byte layouts.
 */
#include "engine/controls/transform/path_control.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/euler_angles.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

// Points and type must be set before Update, which takes them in.
CPointer<CPath> MakePath(std::initializer_list<Vector> points) {
  const auto path = MakeObject<CPath>();
  path->CtrlXYZ = points;
  path->PathType = EPathType::PT_Linear;
  EXPECT_EQ(path->Update(), QV_S_OK);
  return path;
}

struct Scene {
  // Both paths are 100 long, so a place on them times 100 is the distance from the start: 0.2 on
  // the first is y = 20.
  CPointer<CPath> north = MakePath({{0, 0, 0}, {0, 100, 0}}), up = MakePath({{50, 0, 0}, {50, 0, 100}});
  CPointer<CNode> node = MakeObject<CNode>();
  CPointer<CPathControl> control = MakeObject<CPathControl>();

  // The keyframe control goes first, so the path control works on its result; a later test also
  // relies on it being the node's first control.
  Scene() {
    EXPECT_EQ(node->AddControl(MakeMove({{0, 7}})), QV_S_OK);
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    AddKey(1000, north, 0.2f);
    AddKey(2000, north, 0.8f);
  }
  CPathControl::CPathKey& AddKey(Time time, CPath* path, float place) {
    auto& key = control->Keys.emplace_back();
    key.Time = time;
    key.RefPath = path;
    key.PathTime = place;
    return key;
  }
  void Expect(Time time, const Vector& place) {
    ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
    const Vector found = node->WorldMatrix.Translation();
    EXPECT_NEAR((found - place).Length(), 0, 1e-3f)
        << time << ": " << found.x << ' ' << found.y << ' ' << found.z;
  }
  void ExpectAxis(int axis, const Vector& direction) {
    EXPECT_NEAR((node->WorldRotate.Row(axis) - direction).Length(), 0, 1e-4f) << axis;
    EXPECT_NEAR((node->Local.Rotate.ToMatrix3().Row(axis) - direction).Length(), 0, 1e-4f) << axis;
  }
};

TEST(PathControl, MovesAlongPaths) {
  Scene scene;
  // Before the first key the path control leaves the node at 7. Halfway between the keys the place
  // is (0.2 + 0.8) / 2 = 0.5, and past the last key it stays at 0.8.
  scene.Expect(999, {7, 0, 0});
  scene.Expect(1000, {0, 20, 0});
  scene.Expect(1500, {0, 50, 0});
  scene.Expect(5000, {0, 80, 0});

  auto &from = scene.control->Keys[0], &to = scene.control->Keys[1];
  from.PathTime = 0.8f;
  to.PathTime = 1.2f;
  scene.Expect(1500, {0, 100, 0});  // the end, not the start of the next round
  // Three quarters of the way from 0.8 to 1.2 is 1.1, which wraps round to 0.1. The case above is
  // exactly 1.0 and must not wrap.
  scene.Expect(1750, {0, 10, 0});
  // The transition type of the later key rules the way towards it: with a step the node waits at
  // the earlier key's 0.8.
  to.TransitionType = ETransitionType::TT_STEP;
  scene.Expect(1750, {0, 80, 0});
  to.TransitionType = ETransitionType::TT_LINEAR;

  to.RefPath = scene.up;  // across, from one path's place to the other's
  // Place 0.8 on the first path is (0, 80, 0) and 1.2 wraps to 0.2 on the other, which is (50, 0,
  // 20); this is their midpoint.
  scene.Expect(1500, {25, 40, 10});
  // The ratio divides each coordinate: 25 / 5, 40 / 2 and 10 / 1.
  scene.control->ShareRatio = {5, 2, 1};
  scene.Expect(1500, {5, 20, 10});
  scene.control->ShareRatio = Vector::ONE;
  // The path of the earlier key still carries the node between the keys, at 0.8 + 0.25 * 0.4 =
  // 0.9. From the time of the key without a path, the node is back at 7.
  to.RefPath = nullptr;
  scene.Expect(1250, {0, 90, 0});
  scene.Expect(2000, {7, 0, 0});
}

TEST(PathControl, TurnsItsTargetAlongThePath) {
  Scene scene;
  scene.Expect(1500, {0, 50, 0});
  scene.ExpectAxis(0, Vector::UNIT_X);
  for (auto& key : scene.control->Keys) key.Follow = true;
  const std::pair<EAlignAxis, int> cases[] = {{EAlignAxis::XAxis, 0},  {EAlignAxis::YAxis, 1},
                                              {EAlignAxis::ZAxis, 2},  {EAlignAxis::NXAxis, 0},
                                              {EAlignAxis::NYAxis, 1}, {EAlignAxis::NZAxis, 2}};
  for (const CQuaternion& stand : {CQuaternion(), QuaternionFromEulerAngles({1, 2, 3})}) {
    // The cast holds because the scene's constructor added the keyframe control first. Whatever
    // rotation it sets, following the path must override it.
    static_cast<CKeyframeControl&>(*scene.node->Controls).RtsKeys[0].Rotate = stand;
    for (const auto& [align, axis] : cases) {
      for (auto& key : scene.control->Keys) key.AlignAxis = align;
      scene.Expect(1500, {0, 50, 0});
      // The enumerators from NXAxis on are the negative ones. The path runs along +Y, so for those
      // the axis itself must point along -Y.
      scene.ExpectAxis(axis, align < EAlignAxis::NXAxis ? Vector::UNIT_Y : -Vector::UNIT_Y);
    }
  }
}

// Sweeps from one aligned axis to another on a rising spiral and lets no axis jump. An axis that
// flipped between two updates would move by 2, ten times the bound.
TEST(PathControl, ChangesTheAlignedAxisOneWayRound) {
  const auto round = MakeObject<CPath>();
  for (int i = 0; i < 9; ++i) {
    const auto angle = static_cast<float>(i);
    round->CtrlXYZ.push_back({100 * std::cos(angle), 100 * std::sin(angle), 10 * angle});
  }
  ASSERT_EQ(round->Update(), QV_S_OK);
  using enum EAlignAxis;
  for (const auto& [before, after] :
       {std::pair(XAxis, ZAxis), {NXAxis, NZAxis}, {XAxis, NXAxis}, {YAxis, NYAxis}, {ZAxis, XAxis}}) {
    Scene scene;
    auto &from = scene.control->Keys[0], &to = scene.control->Keys[1];
    from.RefPath = to.RefPath = round;
    from.Follow = to.Follow = true;
    from.AlignAxis = before;
    to.AlignAxis = after;
    CMatrix3 last;
    for (Time time = 1000; time <= 2000; time += 10) {
      ASSERT_EQ(scene.node->UpdateControls(time), QV_S_OK);
      const CMatrix3 present = scene.node->WorldRotate;
      // On the first pass there is no earlier rotation to compare with, so the loop over the rows
      // is skipped.
      for (int row = 0; row < 3 && time > 1000; ++row)
        EXPECT_LT((present.Row(row) - last.Row(row)).Length(), 0.2f) << time;
      last = present;
    }
  }
}

TEST(PathControl, LoadsOldLayouts) {
  // Both layouts must give the same key. Minor 0 has a float time, which is rounded, and the
  // transition code 2 after the place; minor 1 has an integer time and that code ahead of the key.
  for (const int minor : {0, 1}) {
    ByteWriter levels;
    levels << TransformLevels() << 1 << minor;
    if (minor == 0) levels << 1 << 999.6f << 1 << uint64_t{0} << 0.25f << 2 << 3 << true << false;
    else
      levels << 1 << 1 << 0 << 1000 << 1 << 0 << 2 << 50.f << 1 << 0 << uint64_t{0} << 0.25f << 3 << true
             << false;
    const auto control = LoadControl<CPathControl>(levels.bytes);
    ASSERT_TRUE(control) << minor;
    ASSERT_EQ(control->Keys.size(), 1u);
    const auto& key = control->Keys[0];
    EXPECT_EQ(key.Time, 1000);
    EXPECT_EQ(key.PathTime, 0.25f);
    EXPECT_EQ(key.TransitionType, ETransitionType::TT_EASE_OUT);
    EXPECT_EQ(key.AlignAxis, EAlignAxis::NXAxis);
    EXPECT_TRUE(key.Follow);
    EXPECT_EQ(control->ShareRatio, Vector::ONE);
  }
}

}  // namespace
}  // namespace QV
