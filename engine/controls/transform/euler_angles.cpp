#include "engine/controls/transform/euler_angles.h"

#include <array>
#include <cmath>

#include "engine/core/math/angle.h"
#include "engine/core/math/rounding.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

constexpr std::array UNIT_AXES{Vector::UNIT_X, Vector::UNIT_Y, Vector::UNIT_Z};

struct AxisOrder {
  int First, Second, Last;
};

constexpr AxisOrder AxesOf(EEulerOrder order) {
  constexpr AxisOrder orders[] = {{0, 1, 2}, {2, 1, 0}, {0, 2, 1}, {1, 2, 0}, {1, 0, 2}, {2, 0, 1}};
  return orders[static_cast<size_t>(order)];
}

}  // namespace

CMatrix3 Matrix3FromEulerAngles(EEulerOrder order, const Vector& angles) {
  const float angleAbout[] = {angles.x, angles.y, angles.z};
  const auto turn = [&](int axis) { return Matrix3FromAxisAngle(UNIT_AXES[axis], angleAbout[axis]); };
  const auto [first, second, last] = AxesOf(order);
  return MultiplyMatrix3(MultiplyMatrix3(turn(first), turn(second)), turn(last));
}

Vector Matrix3ToEulerAngles(const CMatrix3& m, EEulerOrder order) {
  const auto [first, second, last] = AxesOf(order);
  const float sign = (first + 1) % 3 == second ? 1.0f : -1.0f;  // whether the order goes round as X, Y, Z do
  const float sine = -sign * m(first, last);
  float angleAbout[3] = {};
  if (1 - std::abs(sine) < ZERO_TOLERANCE) {
    angleAbout[second] = std::copysign(HALF_PI, sine);
    if (order == EEulerOrder::YXZ) angleAbout[last] = std::atan2(-sign * m(second, first), m(second, second));
    else angleAbout[first] = std::atan2(-sign * m(last, second), m(second, second));
  } else {
    angleAbout[first] = std::atan2(sign * m(second, last), m(last, last));
    angleAbout[second] = std::atan2(sine, std::hypot(m(first, first), m(first, second)));
    angleAbout[last] = std::atan2(sign * m(first, second), m(first, first));
  }
  return {angleAbout[0], angleAbout[1], angleAbout[2]};
}

CQuaternion QuaternionFromEulerAngles(const Vector& angles) {
  CQuaternion rotation = CQuaternion::MakeRotationAxis(Vector::UNIT_Z, angles.z);
  rotation = MultiplyQuaternion(rotation, CQuaternion::MakeRotationAxis(Vector::UNIT_Y, angles.y));
  return MultiplyQuaternion(rotation, CQuaternion::MakeRotationAxis(Vector::UNIT_X, angles.x));
}

}  // namespace QV
