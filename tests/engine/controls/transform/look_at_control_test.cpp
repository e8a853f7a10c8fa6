/*
 * Checks how a look-at control turns the node it is bound to. The tests work on a scene whose node
 * first gets its stand from a keyframe control and is then turned by the look-at control. A test
 * edits the keys, places the seen object and updates the node, then compares a row of the node's
 * world rotation with the direction expected of that axis. The last test writes byte layouts by
 * hand instead and checks the fields that come out of the loader.
 */
#include "engine/controls/transform/look_at_control.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/euler_angles.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

// A node that stands at (1, 2, 3) before it looks along its X axis at another one.
struct Scene {
  CPointer<CNode> node = MakeObject<CNode>(), seen = MakeObject<CNode>(), up = MakeObject<CNode>();
  CPointer<CKeyframeControl> stand = MakeMove({{0, 1}});
  CPointer<CLookAtControl> control = MakeObject<CLookAtControl>();

  // The keyframe control has to be added before the look-at control, because the aim starts from
  // the stand that it sets. The key made here is the one the tests reach as Keys[0].
  Scene() {
    stand->RtsKeys[0].Translate = {1, 2, 3};
    EXPECT_EQ(node->AddControl(stand), QV_S_OK);
    EXPECT_EQ(node->AddControl(control), QV_S_OK);
    AddKey(0);
  }
  // The new key looks along X with Z up, at full weight. The result refers into Keys, so don't
  // hold it across another AddKey, which may move the elements.
  CLookAtControl::CLookKey& AddKey(Time time) {
    auto& key = control->Keys.emplace_back();
    key.Time = time;
    key.LookDir = Vector::UNIT_X;
    key.UpDir = Vector::UNIT_Z;
    key.Weight = 1;
    key.TargetObject = seen;
    return key;
  }
  // The direction counts from the node's place, so {0, 5, 0} puts the seen object at (1, 7, 3).
  // Each call also checks that aiming leaves the node where it stands. A failed ASSERT leaves this
  // method but not the test that called it.
  void See(const Vector& direction, Time time = 0) {
    seen->WorldMatrix.SetTranslation(Vector{1, 2, 3} + direction);
    ASSERT_EQ(node->UpdateControls(time), QV_S_OK);
    EXPECT_EQ(node->WorldMatrix.Translation(), (Vector{1, 2, 3}));
  }
  // A row of the rotation is the world direction of that local axis. The rotation is checked
  // twice, as stored and as taken out of the world matrix, so the two must agree. The direction is
  // passed by value because it is normalized here, and callers may give it any length but zero.
  void ExpectAxis(int axis, Vector direction, float tolerance = 1e-3f) {
    direction.Normalize();
    EXPECT_NEAR((node->WorldRotate.Row(axis) - direction).Length(), 0, tolerance)
        << direction.x << ' ' << direction.y << ' ' << direction.z;
    EXPECT_NEAR((Matrix4GetRotation3(node->WorldMatrix).Row(axis) - direction).Length(), 0, tolerance);
  }
};

TEST(LookAtControl, LooksAtItsObject) {
  Scene scene;
  const Vector directions[] = {{5, 0, 0},  {0, 5, 0},  {-3, 1, 0}, {1, 1, 1},
                               {2, -3, 4}, {-5, 0, 0}, {0, 0, -4}, {-1, 2, -3}};
  for (const Vector& direction : directions) {
    scene.stand->RtsKeys[0].Rotate = {};
    scene.See(direction);
    scene.ExpectAxis(0, direction);
    // Z can stay exactly upright just when the aim is level; for a tilted aim it has to lean, so
    // there the look axis alone is checked.
    if (direction.z == 0) scene.ExpectAxis(2, Vector::UNIT_Z);

    // At full weight the aim must not depend on how the node was turned before, so each direction
    // is tried again from an oblique stand.
    scene.stand->RtsKeys[0].Rotate = QuaternionFromEulerAngles({0.5f, 1, -2});
    scene.See(direction);
    scene.ExpectAxis(0, direction);
  }

  // An offset comes before the aim; with half a weight the object turns half way.
  scene.stand->RtsKeys[0].Rotate = {};
  // The offset turns about the look axis itself, so X still meets the target while Y moves up to
  // where Z would have been.
  scene.control->Keys[0].Offset = CQuaternion::MakeRotationAxis(Vector::UNIT_X, HALF_PI);
  scene.See({0, 5, 0});
  scene.ExpectAxis(0, {0, 1, 0});
  scene.ExpectAxis(1, {0, 0, 1});
  scene.control->Keys[0].Offset = {};
  // The full turn from +X to +Y is a quarter; half of it ends at 45 degrees, which is {1, 1, 0}
  // before normalizing.
  scene.control->Keys[0].Weight = 0.5f;
  scene.See({0, 5, 0});
  scene.ExpectAxis(0, {1, 1, 0});
}

TEST(LookAtControl, TurnsNoFurtherThanItsLimits) {
  Scene scene;
  auto& key = scene.control->Keys[0];
  // Gives the unit vector for a heading about Z, counted from X towards Y, and a pitch towards Z,
  // both in radians.
  const auto turned = [&](float heading, float pitch) {
    return Vector{CosF(heading) * CosF(pitch), SinF(heading) * CosF(pitch), SinF(pitch)};
  };
  // Four different limits, so that a mixed-up side shows. Left bounds positive headings and right
  // negative ones: heading 1 stops at 0.5, heading -1 at -0.25.
  key.LeftConstriant = 0.5f;
  key.RightConstriant = 0.25f;
  key.UpConstriant = 0.3f;
  key.DownConstriant = 0.1f;
  const struct {
    float heading, pitch, limitedHeading, limitedPitch;
  } cases[] = {{0.4f, 0, 0.4f, 0}, {1, 0, 0.5f, 0},   {-1, 0, -0.25f, 0},   {0, 0.2f, 0, 0.2f},
               {0, 1, 0, 0.3f},    {0, -1, 0, -0.1f}, {0.4f, 1, 0.4f, 0.3f}};
  for (const auto& [heading, pitch, limitedHeading, limitedPitch] : cases) {
    // The factor 7 shows that the distance of the object has no effect. In the last case the
    // heading 0.4 is kept while the pitch 1 is cut to 0.3, so each angle is limited by itself.
    scene.See(turned(heading, pitch) * 7);
    scene.ExpectAxis(0, turned(limitedHeading, limitedPitch));
  }
}

TEST(LookAtControl, StandsUpAsItsReferenceDoes) {
  Scene scene;
  auto& key = scene.control->Keys[0];
  key.RefObject = scene.up;
  scene.up->WorldRotate = {{1, 0, 0, 0, 0, 1, 0, -1, 0}};  // Y is up
  // LookDir is still X here, yet with a reference object it is the node's Z axis that meets the
  // target, and its Y axis goes along the reference's Y row, which is world up.
  scene.See({3, 4, 0});
  scene.ExpectAxis(2, {3, 4, 0});
  scene.ExpectAxis(1, Vector::UNIT_Z);

  key.LookDir = {0, 0, -1};
  scene.See({3, 4, 0});
  scene.ExpectAxis(2, {-3, -4, 0});

  key.LookDir = {0, 0, 1};
  scene.stand->RtsKeys[0].Rotate = QuaternionFromEulerAngles({HALF_PI, 0, 0});  // the Z axis looks along -Y
  // The target at +X is a quarter turn from -Y, so the limit stops the Z axis 0.25 radians on its
  // way, at (sin 0.25, -cos 0.25, 0). With weight 0 it stays at -Y.
  key.LeftConstriant = 0.25f;
  scene.See({5, 0, 0});
  scene.ExpectAxis(2, {SinF(0.25f), -CosF(0.25f), 0});
  key.Weight = 0;
  scene.See({5, 0, 0});
  scene.ExpectAxis(2, {0, -1, 0});
}

TEST(LookAtControl, TurnsFromKeyToKey) {
  Scene scene;
  scene.control->Keys[0].Time = 1000;
  auto& second = scene.AddKey(2000);
  second.TargetObject = scene.up;
  // This is ten units straight above the node, so the second key aims along +Z while the first
  // aims along +Y.
  scene.up->WorldMatrix.SetTranslation({1, 2, 13});
  // From time 0 up to the first key the turn grows out of the stand, so 500 gives half of it;
  // after the last key the aim holds. At 1500 whole rotations are blended, not directions: midway
  // between a quarter turn about Z and one about -Y, the X axis points along (1, 2, 2).
  const std::pair<Time, Vector> cases[] = {
      {-100, {1, 0, 0}}, {0, {1, 0, 0}},    {500, {1, 1, 0}},  {1000, {0, 1, 0}},
      {1500, {1, 2, 2}}, {2000, {0, 0, 1}}, {9000, {0, 0, 1}},
  };
  for (const auto& [time, direction] : cases) {
    scene.See({0, 5, 0}, time);
    scene.ExpectAxis(0, direction);
  }
  // A key without a target leaves the node at its stand, so the X axis is back on +X at that key's
  // time.
  second.TargetObject = nullptr;
  scene.See({0, 5, 0}, 2000);
  scene.ExpectAxis(0, {1, 0, 0});

  // Whatever mode it starts from, it looks there at every update.
  scene.control->SlaveMode = ESlaveMode::SM_DEFAULT_BASIS;
  // The basis gets the same place as the stand, so See's check of the position holds in this mode
  // too. The second update at the same time must not add to the first.
  scene.node->Basis.Translate = {1, 2, 3};
  scene.See({0, 5, 0}, 1000);
  scene.See({0, 5, 0}, 1000);
  scene.ExpectAxis(0, {0, 1, 0});
}

// Keys with one limit for all sides, in half turns, and their offset as angles.
TEST(LookAtControl, LoadsOldLayouts) {
  const CQuaternion offset = QuaternionFromMatrix3(Matrix3FromEulerAngles(EEulerOrder::ZYX, {1, 2, 3}));
  for (const int minor : {1, 2, 3}) {
    // The old limit is a factor of PI: 0.5 loads as HALF_PI. Zero stands for no limit and loads as
    // TWO_PI.
    for (const float limit : {0.5f, 0.f}) {
      ByteWriter levels;
      // The time is a float here, and 999.6 must load as 1000, so it is rounded and not cut off.
      levels << TransformLevels() << 2 << minor << 1 << 999.6f << 1;
      levels << Vector{1, 0, 0} << Vector{0, 1, 0} << Vector{1, 2, 3} << 0 << 0.75f << limit;
      if (minor == 3) levels << 2 << uint64_t{1} << uint64_t{0};
      else if (minor == 2) levels << 1 << uint64_t{1} << 1 << uint64_t{0} << 0 << 0;
      else levels << 1 << 1 << 1 << 0 << 0 << 0;
      const auto control = LoadControl<CLookAtControl>(levels.bytes);
      ASSERT_TRUE(control) << minor;
      ASSERT_EQ(control->Keys.size(), 1u);
      const auto& key = control->Keys[0];
      EXPECT_EQ(key.Time, 1000);
      EXPECT_EQ(key.UpDir, Vector::UNIT_Y);
      EXPECT_EQ(key.Offset, offset);
      EXPECT_EQ(key.Weight, 0.75f);
      EXPECT_FLOAT_EQ(key.DownConstriant, limit > 0 ? HALF_PI : TWO_PI);
      EXPECT_EQ(key.TransitionType, minor == 3 ? ETransitionType::TT_EASE_OUT : ETransitionType::TT_LINEAR);
      EXPECT_FALSE(key.TargetObject);  // a control is nothing to look at
    }
  }

  // Later the keys had versions of their own, and times that the control's speed stretched.
  for (const int keyMinor : {0, 1, 2}) {
    ByteWriter levels;
    // With 2 given to TransformLevels, the time 1000 loads as 500 and Frequency as 1: the speed
    // goes into the key times once and must not act again.
    levels << TransformLevels(2) << 2 << 4 << 1 << 1 << 0 << 1000 << 1 << 0 << 0 << 50.f << 1 << keyMinor;
    levels << Vector() << Vector();
    if (keyMinor == 0) levels << Vector{1, 2, 3} << 0.f << 0.5f;
    else levels << offset << 0.f << 1.f << 2.f << 3.f;
    if (keyMinor == 2) levels << 4.f;
    levels << uint64_t{0} << uint64_t{0};
    const auto control = LoadControl<CLookAtControl>(levels.bytes);
    ASSERT_TRUE(control) << keyMinor;
    const auto& key = control->Keys[0];
    EXPECT_EQ(key.Time, 500);
    EXPECT_EQ(control->Frequency, 1);
    EXPECT_EQ(key.Offset, offset);
    // Indexed by keyMinor. The single limit 0.5 of keyMinor 0 fills both sides; keyMinor 1 takes
    // its down limit from the 2, and keyMinor 2 from the 4 that was added at the end.
    const float down[] = {HALF_PI, 2, 4}, left[] = {HALF_PI, 1, 1};
    EXPECT_FLOAT_EQ(key.DownConstriant, down[keyMinor]);
    EXPECT_FLOAT_EQ(key.LeftConstriant, left[keyMinor]);
  }
  EXPECT_FALSE(
      LoadControl<CLookAtControl>((ByteWriter() << TransformLevels() << 2 << 0 << 0 << 0 << 0).bytes));
  // One key of this layout takes 68 bytes, so the 80 that follow are enough for it; the load has
  // to fail because of the counts and not because the data ends.
  EXPECT_FALSE(  // more keys than times
      LoadControl<CLookAtControl>(
          (ByteWriter() << TransformLevels() << 2 << 3 << 0 << 1 << Bytes(80)).bytes));
}

}  // namespace
}  // namespace QV
