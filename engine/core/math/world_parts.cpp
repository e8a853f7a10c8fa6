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
  if (ownRotation && ownScale) Matrix4SetRotation3(matrix, CMatrix3::IDENTITY);
  else if (ownRotation) Matrix4SetRotation3(matrix, parent.WorldScale);
  else if (ownScale) Matrix4SetRotation3(matrix, parent.WorldRotate);
}

}  // namespace

CWorldParts RtsToWorldParts(const CRts& rts) {
  const CMatrix3 scale = RtsStretchMatrix(rts), rotation = rts.Rotate.ToMatrix3();
  if (rts.Stretch == CQuaternion::IDENTITY)
    return {scale, rotation, ComposeScaledMatrix(rotation, rts.Translate, rts.Scale * rts.Sign)};
  const CMatrix3 linear = MultiplyMatrix3(scale, rotation);
  return {scale, rotation, ComposeScaledMatrix(linear, rts.Translate, CVector3<float>::ONE)};
}

void ComposeWorldWithParent(CWorldParts& world, const CWorldParts& parent, int32_t inherited) {
  if (parent.WorldMatrix == CMatrix4::IDENTITY) return;
  if (!(inherited & OWN_SCALE)) world.WorldScale = MultiplyMatrix3(world.WorldScale, parent.WorldScale);
  if (!(inherited & OWN_ROTATION)) world.WorldRotate = MultiplyMatrix3(world.WorldRotate, parent.WorldRotate);
  ComposeMatrixWithParent(world.WorldMatrix, parent, inherited);
}

void ComposeMatrixWithParent(CMatrix4& matrix, const CWorldParts& parent, int32_t inherited) {
  if (parent.WorldMatrix == CMatrix4::IDENTITY) return;
  if (inherited == 0) {
    matrix = MatrixMultiply(matrix, parent.WorldMatrix);
    return;
  }
  CMatrix4 filtered = WithoutOwnTranslation(parent.WorldMatrix, inherited);
  const CVector3<float> position = Vec3TransformCoord(matrix.Translation(), filtered);
  FilterLinearPart(filtered, parent, inherited);
  matrix = MatrixMultiply(matrix, filtered);
  matrix.SetTranslation(position);
}

void MatrixToParentSpace(CMatrix4& matrix, const CWorldParts& parent, int32_t inherited) {
  if (parent.WorldMatrix == CMatrix4::IDENTITY) return;
  if (inherited == 0) {
    matrix = MatrixMultiply(matrix, MatrixInverse(parent.WorldMatrix));
    return;
  }
  CVector3<float> position = matrix.Translation();
  PointToParentSpace(position, parent.WorldMatrix, inherited);
  CMatrix4 filtered = WithoutOwnTranslation(parent.WorldMatrix, inherited);
  FilterLinearPart(filtered, parent, inherited);
  matrix = MatrixMultiply(matrix, MatrixInverse(filtered));
  matrix.SetTranslation(position);
}

void PointToParentSpace(CVector3<float>& point, const CMatrix4& parent, int32_t inherited) {
  if (parent == CMatrix4::IDENTITY) return;
  point = Vec3TransformCoord(point, MatrixInverse(WithoutOwnTranslation(parent, inherited)));
}

}  // namespace QV
