/*
 * Drives ResetSpring and StepSpring on a Spring and its SpringMount, for springs that move a
 * position and for springs that turn. ResetSpring puts the spring at rest on the mount; StepSpring
 * then advances it by an interval and returns the world parts it has reached. The motion is kept
 * in the Spring between calls, so a reset comes before the steps, and moving mount.Parent between
 * them is what sets the spring swinging. The last two tests follow a few steps with numbers that
 * can be checked by hand.
 */
#include "engine/controls/transform/spring_simulation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "engine/core/math/angle.h"
#include "tests/engine/core/math/near.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

CWorldParts Turned(float angle, const Vector& place = {}) {
  return RtsToWorldParts({1, {1, 1, 1}, {}, CQuaternion::MakeRotationAxis({1, 2, 3}, angle), place});
}

// K and Damp depend on the kind of spring, as they act on an angle in one and on a length in the
// other. The mount has an offset and a turn of its own under a parent that is turned and moved as
// well, so that matrices multiplied in the wrong order would show.
struct SpringSimulation : testing::TestWithParam<ESpringType> {
  SpringSimulation() {
    const bool turns = GetParam() == ESpringType::ST_Angle;
    spring.SpringType = GetParam();
    spring.K = turns ? 0.05f : 1e-4f;
    spring.Damp = turns ? 5 : 4e-3f;
    spring.Mass = 0.5f;
    spring.MassRatio = 2;
    spring.MaxLength = 50;
    spring.MaxSpeed = 0.01f;
    spring.nMoveActivity = 100;
    mount.Basis.Translate = {10, 0, 0};
    mount.Basis.Rotate = CQuaternion::MakeRotationAxis(Vector::UNIT_Y, 0.3f);
    mount.Parent = Turned(0.7f, {1, 2, 3});
  }

  Vector Swing(int milliseconds) {
    Vector place;
    // Steps are made at 0, 20 and so on below the limit: Swing(60) makes three, Swing(20000) a
    // thousand.
    for (int time = 0; time < milliseconds; time += 20)
      place = StepSpring(spring, mount, 20).WorldMatrix.Translation();
    return place;
  }

  Spring spring;
  SpringMount mount;
};
INSTANTIATE_TEST_SUITE_P(, SpringSimulation,
                         testing::Values(ESpringType::ST_Position, ESpringType::ST_Angle));

TEST_P(SpringSimulation, StaysAtRest) {
  // Only a spring that turns is at rest under its weight from the start.
  if (GetParam() == ESpringType::ST_Angle) spring.Gravity = 0.2f;
  const CWorldParts rest = ResetSpring(spring, mount);
  EXPECT_THAT(Swing(20000), Near(rest.WorldMatrix.Translation(), 1e-4f));
  // SpringRts is relative to the parent. The transpose of a rotation is its inverse, so the
  // product takes the parent's turn out of the world rotation.
  EXPECT_THAT(
      RtsToWorldParts(spring.SpringRts).WorldRotate,
      NearMatrix(MultiplyMatrix3(rest.WorldRotate, TransposeMatrix3(mount.Parent.WorldRotate)), 1e-4f));
}

TEST_P(SpringSimulation, SettlesWhereItsParentHasGone) {
  spring.Gravity = GetParam() == ESpringType::ST_Angle ? 0.2f : 1e-4f;
  const Vector before = ResetSpring(spring, mount).WorldMatrix.Translation();
  mount.Parent = Turned(-0.4f, {4, 2, 3});
  Vector rest = Vec3TransformCoord(mount.Basis.Translate, mount.Parent.WorldMatrix);
  if (GetParam() == ESpringType::ST_Position) {
    // It hangs where K times the stretch equals the pull of gravity: 1e-4 / 1e-4 puts it 1 below
    // its mount.
    rest.z -= spring.Gravity / spring.K;  // of a mass of 1
  } else {
    // A copy is reset to learn the new rest place, since resetting the spring itself would end the
    // swing observed below.
    Spring other = spring;
    rest = ResetSpring(other, mount).WorldMatrix.Translation();
  }
  EXPECT_GT((Swing(60) - rest).Length(), 0.7f * (before - rest).Length());  // it is slow to follow
  EXPECT_THAT(Swing(20000), Near(rest, 0.01f));
}

TEST_P(SpringSimulation, EndsAtRestWhateverItIsGiven) {
  constexpr float infinity = std::numeric_limits<float>::infinity();
  const Vector rest = ResetSpring(spring, mount).WorldMatrix.Translation();
  const Spring usual = spring;
  // Starts from the spring at rest, spoils it, takes the parent away for two steps and brings it
  // back for a third. The place must be finite in any case; whether it is the rest place again is
  // left to the caller.
  const auto comesBack = [&](auto spoil, Time interval) {
    spring = usual;
    spoil(spring);
    mount.Parent = Turned(2);
    static_cast<void>(StepSpring(spring, mount, interval));
    static_cast<void>(StepSpring(spring, mount, interval));
    mount.Parent = Turned(0.7f, {1, 2, 3});
    const Vector place = StepSpring(spring, mount, interval).WorldMatrix.Translation();
    EXPECT_TRUE(std::isfinite(place.Length()));
    return (place - rest).Length() < 1e-4f;
  };
  EXPECT_TRUE(comesBack([](Spring& s) { s.Mass = 0; }, 20));
  EXPECT_TRUE(comesBack([](Spring& s) { s.MassRatio = 0; }, 20));
  EXPECT_TRUE(comesBack([](Spring& s) { s.SpringType = static_cast<ESpringType>(7); }, 20));
  EXPECT_TRUE(comesBack([=](Spring& s) { s.K = infinity; }, 20));
  // The result is dropped for these two: a finite place is enough. 1e-40 is below the smallest
  // normal float, and 1 divided by it overflows to infinity.
  comesBack([](Spring& s) { s.nMoveActivity = std::numeric_limits<int32_t>::max(); }, TIME_ENDLESS);
  comesBack([](Spring& s) { s.Mass = 1e-40f; }, TIME_ENDLESS);
}

TEST(PositionSpring, StepsAsByHand) {
  Spring spring;
  spring.K = 0.01f;
  spring.Damp = 0.002f;
  spring.Mass = 2;
  spring.MaxLength = 1.5f;
  spring.nMoveActivity = 50;
  SpringMount mount;
  static_cast<void>(ResetSpring(spring, mount));
  mount.Parent.WorldMatrix.SetTranslation({1, 0, 0});
  // Steps of 10: the pull of the first one shows in the second.
  EXPECT_EQ(StepSpring(spring, mount, 20).WorldMatrix.Translation().x, 0);
  // A stretch of 1 times K, 0.01, over a mass of 2.
  EXPECT_FLOAT_EQ(spring.a.x, 0.005f);
  // The first 10 give a speed of 0.005 * 10 = 0.05. The way is then speed * 10 plus acceleration *
  // 10 * 10 / 2, so 0.5 + 0.25, which leaves a stretch of 0.25.
  EXPECT_FLOAT_EQ(StepSpring(spring, mount, 20).WorldMatrix.Translation().x, 0.05f * 10 + 0.005f * 50);
  // The pull of 0.0025 less the damping of 0.0001, over a mass of 2, is 0.0012.
  EXPECT_FLOAT_EQ(spring.a.x, (0.01f * 0.25f - 0.002f * 0.05f) / 2);
  // It never stays behind by more than its length.
  mount.Parent.WorldMatrix.SetTranslation({0, 9, 0});
  const Vector place = StepSpring(spring, mount, 20).WorldMatrix.Translation();
  EXPECT_FLOAT_EQ((place - Vector{0, 9, 0}).Length(), 1.5f);
}

TEST(AngleSpring, StaysBehindWhenItsParentTurns) {
  Spring spring;
  spring.SpringType = ESpringType::ST_Angle;
  spring.K = 1;
  spring.Mass = 1;
  spring.MaxSpeed = 1e-3f;
  spring.nMoveActivity = 100;
  SpringMount mount;
  mount.Basis.Translate = {2, 0, 0};
  static_cast<void>(ResetSpring(spring, mount));
  mount.Parent = RtsToWorldParts({1, {1, 1, 1}, {}, CQuaternion::MakeRotationAxis(Vector::UNIT_Z, 0.5f), {}});
  CWorldParts world = StepSpring(spring, mount, 10);
  EXPECT_THAT(world.WorldMatrix.Translation(), Near(Vector{2, 0, 0}));
  EXPECT_THAT(world.WorldRotate, NearMatrix(CMatrix3::IDENTITY));
  EXPECT_NEAR(spring.a.z, 0.001f * 0.5f, 1e-7f);
  // It follows at its greatest speed.
  world = StepSpring(spring, mount, 10);
  // A speed of 1e-3 over 10 allows a turn of 0.01 out of the 0.5 it lags behind, on a circle of
  // radius 2.
  EXPECT_THAT(world.WorldMatrix.Translation(), Near(Vector{2 * CosF(0.01f), 2 * SinF(0.01f), 0}));
}

}  // namespace
}  // namespace QV
