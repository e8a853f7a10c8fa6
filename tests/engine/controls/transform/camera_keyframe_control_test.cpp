/*
 * Tests how a camera moves between two keyframes. When both keys look at one point ahead of them,
 * the camera swings around it; without such a point, or with Smooth off, it goes in a straight
 * line. MakeViews turns two places and their Euler angles into keys at 0 and 1000, and
 * UpdateControls on the target plays them.
 */
#include "engine/controls/transform/camera_keyframe_control.h"

#include <gtest/gtest.h>

#include "engine/controls/transform/euler_angles.h"
#include "engine/core/math/angle.h"
#include "engine/scene/cameras/camera.h"
#include "tests/engine/controls/scene.h"

namespace QV {
namespace {

using namespace Testing;
using Vector = CVector3<float>;

struct View {
  Vector place;
  Vector angles;  // without any, it looks down
};

CPointer<CCameraKeyframeControl> MakeViews(const View& from, const View& to) {
  const auto control = MakeObject<CCameraKeyframeControl>();
  for (const View& view : {from, to}) {
    auto& key = control->RtsKeys.emplace_back();
    key.Time = control->RtsKeys.size() == 1 ? 0 : 1000;
    key.Translate = view.place;
    key.Rotate = QuaternionFromEulerAngles(view.angles);
  }
  return control;
}

void ExpectNear(const Vector& a, const Vector& b, float tolerance = 1e-4f) {
  EXPECT_NEAR((a - b).Length(), 0, tolerance) << a.x << ' ' << a.y << ' ' << a.z;
}

// Turned a quarter about X, the camera looks along +Y instead of down, from y = -10 to the origin.
constexpr View SOUTH{{0, -10, 0}, {HALF_PI, 0, 0}};      // looks at the origin
constexpr View EAST{{10, 0, 0}, {HALF_PI, 0, HALF_PI}};  // too
constexpr View ABOVE{{0, 0, 10}, {}};                    // too

TEST(CameraKeyframeControl, SwingsAroundWhatBothKeysLookAt) {
  for (const View& from : {SOUTH, ABOVE}) {
    const auto camera = MakeObject<CCamera>();
    ASSERT_EQ(camera->AddControl(MakeViews(from, EAST)), QV_S_OK);
    for (Time time = 0; time <= 1000; time += 50) {
      ASSERT_EQ(camera->UpdateControls(time), QV_S_OK);
      EXPECT_NEAR(camera->WorldEyeLocation.Length(), 10, 1e-4f) << time;
      // At distance 10, the location times -0.1 is the unit vector to the origin.
      ExpectNear(camera->WorldEyeDirection, camera->WorldEyeLocation * -0.1f);
    }
  }

  // Playing leaves the camera's own eye alone, so it comes to the same place again; where that eye stands
  // away from the camera, it is the eye that swings.
  for (const Vector& eye : {Vector(), Vector{1, 2, 3}}) {
    const auto camera = MakeObject<CCamera>();
    camera->EyeLocation = eye;
    ASSERT_EQ(camera->AddControl(MakeViews(SOUTH, EAST)), QV_S_OK);
    for (int round = 0; round < 2; ++round) {
      ASSERT_EQ(camera->UpdateControls(500), QV_S_OK);
      // Halfway around the quarter circle lies 10 * sqrt(0.5) = 7.071 on both axes; a straight
      // line would pass through 5.
      ExpectNear(camera->WorldEyeLocation, {7.0710678f, -7.0710678f, 0});
      ExpectNear(camera->WorldEyeUp, Vector::UNIT_Z);
      EXPECT_EQ(camera->EyeLocation, eye);
    }
  }
}

TEST(CameraKeyframeControl, MovesStraightWithoutACommonPoint) {
  const View parallel{{10, -10, 0}, SOUTH.angles}, away{{0, 10, 0}, SOUTH.angles};
  const View behind{{10, -20, 0}, EAST.angles};  // the lines of sight cross behind the first camera
  const auto middleOf = [](const View& from, const View& to, CSpatial* target, bool smooth = true) {
    const auto control = MakeViews(from, to);
    control->Smooth = smooth;
    // The keys' scale of 2 must not reach the target.
    control->RtsKeys[0].Scale = control->RtsKeys[1].Scale = {2, 2, 2};
    EXPECT_EQ(target->AddControl(control), QV_S_OK);
    EXPECT_EQ(target->UpdateControls(500), QV_S_OK);
    EXPECT_EQ(target->Local.Scale, Vector::ONE);
    ExpectNear(target->Local.Translate, (from.place + to.place) * 0.5f);
  };
  // Parallel sight lines never meet, and those of the second pair fall on one line, so neither
  // gives a single point.
  for (const View& to : {parallel, away, behind}) middleOf(SOUTH, to, MakeObject<CCamera>());
  middleOf(SOUTH, EAST, MakeObject<CCamera>(), false);
  // A node that is no camera moves straight even where a camera would swing.
  middleOf(SOUTH, EAST, MakeObject<CNode>());
}

TEST(CameraKeyframeControl, LoadsOldLayouts) {
  for (const int minor : {0, 1}) {
    ByteWriter levels;
    levels << TransformLevels() << 3 << 0 << 0 << 0 << 2 << minor;
    if (minor == 1) levels << false;
    const auto control = LoadControl<CCameraKeyframeControl>(levels.bytes);
    ASSERT_TRUE(control) << minor;
    // Minor version 0 has no flag stored and loads as smooth.
    EXPECT_EQ(control->Smooth, minor == 0);
  }
}

}  // namespace
}  // namespace QV
