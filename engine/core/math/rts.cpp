/*
 * Converts between a matrix and the separate parts of a CRts, and blends two of them. The way to a
 * matrix applies stretch, rotation and translation in that order; the way back splits the 3x3 into
 * rotation and stretch, then the stretch into axes and factors.
 */
#include "engine/core/math/rts.h"

#include "engine/core/math/affine_decomposition.h"

namespace QV {

CMatrix3 RtsStretchMatrix(const CRts& rts) {
  const CVector3<float> scale = rts.Scale * rts.Sign;
  if (rts.Stretch == CQuaternion::IDENTITY) return {{scale.x, 0, 0, 0, scale.y, 0, 0, 0, scale.z}};
  const CMatrix3 axes = rts.Stretch.ToMatrix3();
  CMatrix3 scaled = TransposeMatrix3(axes);
  for (int row = 0; row < 3; ++row) {
    const auto [x, y, z] = scaled.Row(row);
    // Scales the columns, as a diagonal matrix on the right would. With Stretch a quarter turn
    // about Z, scale (2, 3, 1) ends up as a diagonal of 3, 2, 1.
    scaled.SetRow(row, {x * scale.x, y * scale.y, z * scale.z});
  }
  return MultiplyMatrix3(scaled, axes);
}

CMatrix4 RtsToMatrix(const CRts& rts) {
  CMatrix4 matrix;
  Matrix4SetRotation3(matrix, MultiplyMatrix3(RtsStretchMatrix(rts), rts.Rotate.ToMatrix3()));
  matrix.SetTranslation(rts.Translate);
  return matrix;
}

CRts MatrixToRts(const CMatrix4& matrix) {
  PolarParts polar = SplitPolar(Matrix4GetRotation3(matrix));
  CRts rts;
  if (polar.Determinant < 0) {
    // A quaternion cannot hold a mirror, so the rotation is negated and Sign carries the flip.
    rts.Sign = -1;
    for (float& element : polar.Rotation.m) element = -element;
  }
  rts.Translate = matrix.Translation();
  rts.Rotate = QuaternionFromMatrix3(polar.Rotation);

  const StretchParts stretch = DiagonalizeStretch(polar.Stretch);
  rts.Scale = stretch.Factors;
  rts.Stretch = QuaternionFromMatrix3(stretch.Axes);
  rts.Stretch = MultiplyQuaternion(rts.Stretch, ClosestStretchRotation(rts.Stretch, rts.Scale));
  return rts;
}

[[gnu::flatten, gnu::target_clones("avx2", "default")]] CRts InterpolateRts(const CRts& a, const CRts& b,
                                                                            float t) {
  const float sign = a.Sign + (b.Sign - a.Sign) * t;
  CRts blend;
  blend.Sign = sign >= 0 ? 1.0f : -1.0f;
  // From sign 1 to -1 at t = 0.75, sign is -0.5 and blend.Sign -1: the blended scale is multiplied
  // by 0.5 and the mirror stays in Sign.
  blend.Scale = LerpVector3(a.Scale, b.Scale, t) * sign * blend.Sign;
  blend.Stretch = QuaternionSlerp(a.Stretch, b.Stretch, t);
  blend.Rotate = QuaternionSlerp(a.Rotate, b.Rotate, t);
  blend.Translate = LerpVector3(a.Translate, b.Translate, t);
  return blend;
}

}  // namespace QV
