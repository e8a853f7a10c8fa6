#include "engine/controls/transform/spring_simulation.h"

#include <cmath>

#include "engine/controls/transform/euler_angles.h"
#include "engine/core/math/rounding.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

Vector GetRestPlace(const SpringMount& mount) {
  CMatrix4 place;
  place.SetTranslation(mount.Basis.Translate);
  ComposeMatrixWithParent(place, mount.Parent, mount.Inherited);
  return place.Translation();
}

CWorldParts GetWorldParts(const Spring& spring, const SpringMount& mount) {
  CWorldParts world = RtsToWorldParts(spring.SpringRts);
  ComposeWorldWithParent(world, mount.Parent, mount.Inherited);
  return world;
}

// From one direction to another: none where they are alike, or opposite.
struct Turn {
  Turn(const Vector& from, const Vector& to) : axis(from.Cross(to)) {
    const float sine = axis.Normalize();
    angle = std::atan2(sine, from.Dot(to));
    if (sine == 0 || angle <= ZERO_TOLERANCE) angle = 0;
  }

  Vector axis;
  float angle;
};

// The transform at rest when the object's weight pulls it down about the parent.
CRts GetDroopedBasis(const Spring& spring, const SpringMount& mount) {
  CRts basis = mount.Basis;
  Vector arm = GetRestPlace(mount) - mount.Parent.WorldMatrix.Translation();
  arm.Normalize();
  Vector drooped = arm - Vector{0, 0, spring.Gravity * (spring.MassRatio * spring.Mass)};
  drooped.Normalize();
  const Turn turn(arm, drooped);
  if (turn.angle == 0) return basis;

  const CMatrix3& parent = mount.Parent.WorldRotate;
  const CMatrix3 inWorld = Matrix3FromAxisAngle(turn.axis, turn.angle);
  const CMatrix3 rotation = MultiplyMatrix3(MultiplyMatrix3(parent, inWorld), TransposeMatrix3(parent));
  basis.Rotate = QuaternionFromMatrix3(MultiplyMatrix3(basis.Rotate.ToMatrix3(), rotation));
  basis.Translate = MultiplyVector3Matrix3(basis.Translate, rotation);
  return basis;
}

void TurnAboutParent(CRts& rts, const CQuaternion& rotation) {
  rts.Rotate = MultiplyQuaternion(rotation, rts.Rotate);
  rts.Translate = MultiplyVector3Matrix3(rts.Translate, rotation.ToMatrix3());
}

// The acceleration that a pull gives the mass, less what the damping takes.
Vector Accelerate(const Spring& spring, const Vector& pull, float damping) {
  const float mass = spring.Mass * spring.MassRatio;
  const Vector force = pull * (spring.SpringRatio * spring.K) -
                       spring.vVelocity * (damping * (spring.DampRatio * spring.Damp));
  return DivideVector3(force, {mass, mass, mass});
}

void StepPosition(Spring& spring, const SpringMount& mount, float time) {
  const Vector rest = GetRestPlace(mount);
  const auto halfSquare = static_cast<float>(static_cast<double>(time) * time / 2);
  spring.vVelocity += spring.a * time;
  Vector place = spring.vTarget + spring.vVelocity * time + spring.a * halfSquare;
  Vector lag = rest - place;
  if (lag.Length() >= spring.MaxLength) {
    lag.Normalize();
    place = rest - lag * spring.MaxLength;
    lag = rest - place;
  }
  spring.vTarget = place;
  spring.a = Accelerate(spring, lag, 1) - Vector{0, 0, spring.Gravity};
  PointToParentSpace(place, mount.Parent.WorldMatrix, mount.Inherited);
  spring.SpringRts.Translate = place;
}

void StepAngle(Spring& spring, const SpringMount& mount, float time) {
  spring.vVelocity += spring.a * time;
  if (spring.vVelocity.Length() > spring.MaxSpeed) {
    spring.vVelocity.Normalize();
    spring.vVelocity *= spring.MaxSpeed;
  }
  Vector swing = spring.vVelocity * time;
  Vector pull;

  // The parent may have moved: seen from it, inertia leaves the object where it was in the world.
  const CMatrix4 toParent = MatrixInverse(mount.Parent.WorldMatrix);
  Vector rest = Vec3TransformCoord(GetRestPlace(mount), toParent);
  Vector before = Vec3TransformCoord(spring.vPrePos, toParent);
  const bool hasArm = !IsNearZero(rest.Normalize());
  if (!IsNearZero(before.Normalize())) {
    if (const Turn turn(rest, before); hasArm && turn.angle != 0)
      TurnAboutParent(spring.SpringRts, CQuaternion::MakeRotationAxis(turn.axis, turn.angle));

    Vector drooped = GetDroopedBasis(spring, mount).Translate;
    if (!IsNearZero(drooped.Normalize())) {
      constexpr float farthest = 3;  // beyond it, the object is brought back at once
      const Turn back(before, drooped);
      if (back.angle > farthest) {
        const float length = swing.Normalize();
        swing *= length + back.angle - farthest;
      }
      pull = Matrix3ToEulerAngles(Matrix3FromAxisAngle(back.axis, back.angle), EEulerOrder::XYZ);
    }
  }
  spring.a = Accelerate(spring, pull, 0.9f) * 0.001f;
  TurnAboutParent(spring.SpringRts, QuaternionFromEulerAngles(swing));
}

bool IsSomewhere(const Spring& spring) {
  return std::isfinite((spring.vVelocity + spring.a + spring.SpringRts.Translate).Length());
}

}  // namespace

CWorldParts ResetSpring(Spring& spring, const SpringMount& mount, bool hold) {
  spring.Fs = spring.Fd = spring.vVelocity = spring.a = Vector::ZERO;
  spring.vTarget = GetRestPlace(mount);
  const bool turns = spring.SpringType == ESpringType::ST_Angle;
  if (!hold) spring.SpringRts = turns ? GetDroopedBasis(spring, mount) : mount.Basis;
  const CWorldParts world = GetWorldParts(spring, mount);
  if (turns) spring.vPrePos = world.WorldMatrix.Translation();
  return world;
}

CWorldParts StepSpring(Spring& spring, const SpringMount& mount, Time interval) {
  const auto time = static_cast<float>(static_cast<double>(interval) * spring.nMoveActivity) / 100;
  const bool turns = spring.SpringType == ESpringType::ST_Angle;
  spring.SpringRts = mount.Basis;
  if (spring.Mass * spring.MassRatio != 0) {
    if (turns) StepAngle(spring, mount, time);
    else if (spring.SpringType == ESpringType::ST_Position) StepPosition(spring, mount, time);
    if (!IsSomewhere(spring)) return ResetSpring(spring, mount);
  }
  const CWorldParts world = GetWorldParts(spring, mount);
  if (turns) spring.vPrePos = world.WorldMatrix.Translation();
  return world;
}

}  // namespace QV
