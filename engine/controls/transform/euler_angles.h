#pragma once

#include "engine/core/math/quaternion.h"

namespace QV {

// Rotations as three angles in radians, about the X, Y and Z axis. The order says about which axis a point is
// turned first, second and last.
enum class EEulerOrder { XYZ, ZYX, XZY, YZX, YXZ, ZXY };

[[nodiscard]] CMatrix3 Matrix3FromEulerAngles(EEulerOrder order, const CVector3<float>& angles);

// Where the second angle is a right angle, the other two turn about the same axis; one of them is then 0.
[[nodiscard]] CVector3<float> Matrix3ToEulerAngles(const CMatrix3& rotation, EEulerOrder order);

// In the order XYZ.
[[nodiscard]] CQuaternion QuaternionFromEulerAngles(const CVector3<float>& angles);

}  // namespace QV
