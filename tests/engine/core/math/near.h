/*
 * Provides matchers that compare vectors and matrices element by element within a tolerance, and a
 * fixture that draws random numbers, vectors and rotations for tests to feed to the math.
 */
#pragma once

#include <gmock/gmock.h>

#include <random>

#include "engine/core/math/rts.h"

// Comparisons of math values within rounding, and random ones to compare.
namespace QV {

inline testing::Matcher<const CVector3<float>&> Near(const CVector3<float>& v, float tolerance = 1e-5f) {
  using testing::AllOf, testing::Field, testing::FloatNear;
  return AllOf(Field("x", &CVector3<float>::x, FloatNear(v.x, tolerance)),
               Field("y", &CVector3<float>::y, FloatNear(v.y, tolerance)),
               Field("z", &CVector3<float>::z, FloatNear(v.z, tolerance)));
}

template <typename Matrix>
auto NearMatrix(const Matrix& matrix, float tolerance = 1e-5f) {
  return testing::Field("m", &Matrix::m, testing::Pointwise(testing::FloatNear(tolerance), matrix.m));
}

class RandomMath : public testing::Test {
 protected:
  float AnyNumber(float from = -1, float to = 1) {
    return std::uniform_real_distribution<float>(from, to)(engine);
  }
  CVector3<float> AnyVector(float from = -1, float to = 1) {
    // Braces fix the order of the draws: x, y, z.
    return {AnyNumber(from, to), AnyNumber(from, to), AnyNumber(from, to)};
  }
  // The range goes beyond a full turn both ways, and the axis need not have unit length.
  CQuaternion AnyRotation() { return CQuaternion::MakeRotationAxis(AnyVector(), AnyNumber(-7, 7)); }

  // Each test gets a fresh fixture, so its numbers do not depend on which tests ran before.
  std::mt19937 engine{7};
};

}  // namespace QV
