#pragma once

#include "engine/core/math/angle.h"
#include "engine/core/math/quaternion.h"

namespace QV {

// How an object turns to look at something: which sides of it look and stand up, how strongly it turns, and
// how far it may. A new one turns nothing: it needs both directions, and a Weight of 1 to turn all the way.
struct CLookAim {
  CVector3<float> LookDir;  // both in the object's own space
  CVector3<float> UpDir;
  CQuaternion Offset;  // a turn of its own
  float Weight = 0;
  float LeftConstriant = TWO_PI;
  float RightConstriant = TWO_PI;
  float UpConstriant = TWO_PI;
  float DownConstriant = TWO_PI;
};

// The rotation, in the world, that an object with the given world rotation needs to look along a unit
// direction. It turns about an axis first, then up or down.
[[nodiscard]] CQuaternion AimAboutAxis(const CLookAim& aim, const CMatrix3& rotation,
                                       const CVector3<float>& direction, const CVector3<float>& axis);

// The same with the object's Y axis towards an up direction; its Z axis looks, or with a LookDir of
// (0, 0, -1) the opposite one.
[[nodiscard]] CQuaternion AimWithUp(const CLookAim& aim, const CMatrix3& rotation, CVector3<float> direction,
                                    const CVector3<float>& up);

}  // namespace QV
