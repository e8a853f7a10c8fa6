/*
 * Places an object in the world from its own transform and its parent's, and brings matrices and
 * points back into the parent's space. World scale and rotation are carried beside the full matrix
 * so that a child can take over one without the other; a set OWN_ flag keeps that part of the
 * parent out. RtsToWorldParts and ComposeWorldWithParent do the work in two steps, PlaceInWorld in
 * one, with a vector path for the common case. A parent's parts must be up to date before a child
 * is placed.
 */
#include "engine/core/math/world_parts.h"

namespace QV {
namespace {

CMatrix4 WithoutOwnTranslation(CMatrix4 parent, int32_t inherited) {
  if (inherited & OWN_TRANSLATION) parent.SetTranslation(CVector3<float>::ZERO);
  return parent;
}

// Leaves in the parent's matrix only what the flags let through of its scale and rotation.
void FilterLinearPart(CMatrix4& matrix, const CWorldParts& parent, int32_t inherited) {
  const bool ownRotation = inherited & OWN_ROTATION;
  const bool ownScale = inherited & OWN_SCALE;
  // With neither flag the 3x3 stays as it is; the translation is left alone in each case.
  if (ownRotation && ownScale) Matrix4SetRotation3(matrix, CMatrix3::IDENTITY);
  else if (ownRotation) Matrix4SetRotation3(matrix, parent.WorldScale);
  else if (ownScale) Matrix4SetRotation3(matrix, parent.WorldRotate);
}

using PlatformMath::Float4;

// A 3x3 matrix in registers; the fourth float of a row means nothing.
using Rows = std::array<Float4, 3>;

[[gnu::always_inline]] inline Rows Multiply(const Rows& a, const CMatrix3& b) {
  // The last row is loaded from m[5] and shifted by one, because four floats from m[6] would reach
  // past m[8].
  const Float4 x = PlatformMath::Load4(&b.m[0]), y = PlatformMath::Load4(&b.m[3]),
               last = PlatformMath::Load4(&b.m[5]);
  const Float4 z{last[1], last[2], last[3], last[3]};
  const auto row = [&](Float4 r) { return r[0] * x + r[1] * y + r[2] * z; };
  return {row(a[0]), row(a[1]), row(a[2])};
}

// CQuaternion::ToMatrix3, three elements at a time. The fourth float of each row is 0.
[[gnu::always_inline]] inline Rows ToRows(const CQuaternion& rotation) {
  using PlatformMath::Double4;
  const Double4 q = __builtin_convertvector(std::bit_cast<Float4>(rotation), Double4), twice = q + q,
                squares = twice * q;
  // With q as x, y, z, w, mixed starts with 2xy, 2xz, 2yz and turned with 2wz, 2wy, 2wx; their
  // sums and differences are the six elements off the diagonal.
  const Double4 mixed =
      __builtin_shufflevector(twice, twice, 0, 0, 1, 3) * __builtin_shufflevector(q, q, 1, 2, 2, 3);
  const Double4 turned = twice[3] * __builtin_shufflevector(q, q, 2, 1, 0, 3);
  const Float4 diagonal = __builtin_convertvector(1 - __builtin_shufflevector(squares, squares, 1, 0, 0, 3) -
                                                      __builtin_shufflevector(squares, squares, 2, 2, 1, 3),
                                                  Float4);
  const Float4 sums = __builtin_convertvector(mixed + turned, Float4),
               differences = __builtin_convertvector(mixed - turned, Float4);
  return {Float4{diagonal[0], sums[0], differences[1], 0}, Float4{differences[0], diagonal[1], sums[2], 0},
          Float4{sums[1], differences[2], diagonal[2], 0}};
}

[[gnu::always_inline]] inline void Store(CMatrix3& matrix, const Rows& rows) {
  // The nine floats go out as four, four and one, since a third store of four would overrun the
  // matrix.
  PlatformMath::Store4(&matrix.m[0], __builtin_shufflevector(rows[0], rows[1], 0, 1, 2, 4));
  PlatformMath::Store4(&matrix.m[4], __builtin_shufflevector(rows[1], rows[2], 1, 2, 4, 5));
  matrix.m[8] = rows[2][2];
}

}  // namespace

CWorldParts RtsToWorldParts(const CRts& rts) {
  const CMatrix3 scale = RtsStretchMatrix(rts), rotation = rts.Rotate.ToMatrix3();
  if (rts.Stretch == CQuaternion::IDENTITY)
    return {scale, rotation, ComposeScaledMatrix(rotation, rts.Translate, rts.Scale * rts.Sign)};
  const CMatrix3 linear = MultiplyMatrix3(scale, rotation);
  // linear already contains the scale; ONE keeps it from being applied twice.
  return {scale, rotation, ComposeScaledMatrix(linear, rts.Translate, CVector3<float>::ONE)};
}

void ComposeWorldWithParent(CWorldParts& world, const CWorldParts& parent, int32_t inherited) {
  if (parent.WorldMatrix == CMatrix4::IDENTITY) return;
  // The scales are multiplied without the rotations between them, so WorldScale * WorldRotate need
  // not equal the 3x3 of WorldMatrix.
  if (!(inherited & OWN_SCALE)) world.WorldScale = MultiplyMatrix3(world.WorldScale, parent.WorldScale);
  if (!(inherited & OWN_ROTATION)) world.WorldRotate = MultiplyMatrix3(world.WorldRotate, parent.WorldRotate);
  ComposeMatrixWithParent(world.WorldMatrix, parent, inherited);
}

[[gnu::target_clones("avx2", "default")]] void PlaceInWorld(CWorldParts& world, const CRts& local,
                                                            const CWorldParts* parent, int32_t inherited) {
  // The path below relies on a diagonal scale and full inheritance. A change to how parts combine
  // has to be made there and in the general functions.
  if (inherited != 0 || local.Stretch != CQuaternion::IDENTITY) [[unlikely]] {
    world = RtsToWorldParts(local);
    if (parent) ComposeWorldWithParent(world, *parent, inherited);
    return;
  }
  const CVector3<float> scale = local.Scale * local.Sign, place = local.Translate;
  const Rows scaling{Float4{scale.x, 0, 0, 0}, Float4{0, scale.y, 0, 0}, Float4{0, 0, scale.z, 0}};
  const Rows rotation = ToRows(local.Rotate);

  // parent is still read after parts of world are written, so the two must not be the same object.
  const bool moved = parent && parent->WorldMatrix != CMatrix4::IDENTITY;
  const auto storeRow = [&](int r, Float4 values) {
    PlatformMath::Store4(&world.WorldMatrix(r, 0),
                         moved ? PlatformMath::MultiplyRow(values, parent->WorldMatrix.m) : values);
  };
  Store(world.WorldScale, moved ? Multiply(scaling, parent->WorldScale) : scaling);
  Store(world.WorldRotate, moved ? Multiply(rotation, parent->WorldRotate) : rotation);
  // The 0 in the fourth float keeps the parent's translation out of the first three rows; the 1 in
  // the last row lets it in.
  storeRow(0, rotation[0] * Float4{scale.x, scale.x, scale.x, 0});
  storeRow(1, rotation[1] * Float4{scale.y, scale.y, scale.y, 0});
  storeRow(2, rotation[2] * Float4{scale.z, scale.z, scale.z, 0});
  storeRow(3, Float4{place.x, place.y, place.z, 1});
}

void ComposeMatrixWithParent(CMatrix4& matrix, const CWorldParts& parent, int32_t inherited) {
  if (parent.WorldMatrix == CMatrix4::IDENTITY) return;
  if (inherited == 0) {
    matrix = MatrixMultiply(matrix, parent.WorldMatrix);
    return;
  }
  CMatrix4 filtered = WithoutOwnTranslation(parent.WorldMatrix, inherited);
  // The place follows the parent's rotation and scale whatever the flags, so it is computed before
  // they are filtered out. Under a parent at (10, 0, 0) with a quarter turn about Z, a child at
  // (1, 0, 0) lands at (10, 1, 0) even with OWN_ROTATION.
  const CVector3<float> position = Vec3TransformCoord(matrix.Translation(), filtered);
  FilterLinearPart(filtered, parent, inherited);
  matrix = MatrixMultiply(matrix, filtered);
  matrix.SetTranslation(position);
}

void MatrixToParentSpace(CMatrix4& matrix, const CWorldParts& parent, int32_t inherited) {
  if (parent.WorldMatrix == CMatrix4::IDENTITY) return;
  if (inherited == 0) {
    // A singular parent has the identity as its inverse, which leaves the matrix as it was.
    matrix = MatrixMultiply(matrix, MatrixInverse(parent.WorldMatrix));
    return;
  }
  CVector3<float> position = matrix.Translation();
  // Undoes the place with the parent's unfiltered rotation and scale, as ComposeMatrixWithParent
  // applied them; the 3x3 is undone with the filtered ones.
  PointToParentSpace(position, parent.WorldMatrix, inherited);
  CMatrix4 filtered = WithoutOwnTranslation(parent.WorldMatrix, inherited);
  FilterLinearPart(filtered, parent, inherited);
  matrix = MatrixMultiply(matrix, MatrixInverse(filtered));
  matrix.SetTranslation(position);
}

void PointToParentSpace(CVector3<float>& point, const CMatrix4& parent, int32_t inherited) {
  if (parent == CMatrix4::IDENTITY) return;
  // Of the flags only OWN_TRANSLATION matters to a point.
  point = Vec3TransformCoord(point, MatrixInverse(WithoutOwnTranslation(parent, inherited)));
}

}  // namespace QV
