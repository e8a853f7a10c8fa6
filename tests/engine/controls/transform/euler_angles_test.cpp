#include "engine/controls/transform/euler_angles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/math/angle.h"

namespace QV {
namespace {

using Vector = CVector3<float>;

float Difference(const CMatrix3& a, const CMatrix3& b) {
  float largest = 0;
  for (int i = 0; i < 9; ++i) largest = std::max(largest, std::abs(a.m[i] - b.m[i]));
  return largest;
}

TEST(EulerAngles, TurnInTheirOrder) {
  const Vector angles{HALF_PI, HALF_PI, HALF_PI};
  const std::pair<EEulerOrder, Vector> cases[] = {
      // where the Y axis goes
      {EEulerOrder::XYZ, {0, 1, 0}},  {EEulerOrder::ZYX, {0, -1, 0}}, {EEulerOrder::XZY, {1, 0, 0}},
      {EEulerOrder::YZX, {-1, 0, 0}}, {EEulerOrder::YXZ, {0, 0, 1}},  {EEulerOrder::ZXY, {0, 0, 1}}};
  for (const auto& [order, place] : cases) {
    const Vector turned = MultiplyVector3Matrix3(Vector::UNIT_Y, Matrix3FromEulerAngles(order, angles));
    EXPECT_NEAR((turned - place).Length(), 0, 1e-6f) << static_cast<int>(order);
  }
  const CQuaternion rotation = QuaternionFromEulerAngles({0.3f, -0.5f, 2});
  EXPECT_LT(Difference(rotation.ToMatrix3(), Matrix3FromEulerAngles(EEulerOrder::XYZ, {0.3f, -0.5f, 2})),
            1e-6f);
}

// Near the right angle of the second turn too, where the other two can't be told apart.
TEST(EulerAngles, AreReadBack) {
  for (int order = 0; order < 6; ++order) {
    for (const float x : {-3.f, -HALF_PI, 0.f, 0.2f, HALF_PI, 2.f}) {
      for (const float y : {-2.f, -HALF_PI, 0.f, 0.7f, HALF_PI, 3.f}) {
        for (const float z : {-3.f, -HALF_PI, 0.f, 1.2f, HALF_PI, 3.f}) {
          const auto code = static_cast<EEulerOrder>(order);
          const CMatrix3 rotation = Matrix3FromEulerAngles(code, {x, y, z});
          const Vector angles = Matrix3ToEulerAngles(rotation, code);
          EXPECT_LT(Difference(Matrix3FromEulerAngles(code, angles), rotation), 1e-5f)
              << order << ": " << x << ' ' << y << ' ' << z;
        }
      }
    }
  }
  const Vector angles =
      Matrix3ToEulerAngles(Matrix3FromEulerAngles(EEulerOrder::ZXY, {0.5f, -1, 2}), EEulerOrder::ZXY);
  EXPECT_NEAR((angles - Vector{0.5f, -1, 2}).Length(), 0, 1e-6f);
}

}  // namespace
}  // namespace QV
