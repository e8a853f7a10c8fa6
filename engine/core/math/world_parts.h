#pragma once

#include <cstdint>

#include "engine/core/math/rts.h"

namespace QV {

// Where an object stands in the world, evaluated: what spatial objects and their transform controls carry.
struct CWorldParts {
  CMatrix3 WorldScale;
  CMatrix3 WorldRotate;  // its rows are the object's axes
  CMatrix4 WorldMatrix;
};

[[nodiscard]] CWorldParts RtsToWorldParts(const CRts& rts);

// An object's Inherited flags: any bit of a group keeps that part of the parent's transform away.
inline constexpr int32_t OWN_TRANSLATION = 0x007;
inline constexpr int32_t OWN_ROTATION = 0x038;
inline constexpr int32_t OWN_SCALE = 0x1C0;

// From the parent's space to the world's.
void ComposeWorldWithParent(CWorldParts& world, const CWorldParts& parent, int32_t inherited);
void ComposeMatrixWithParent(CMatrix4& matrix, const CWorldParts& parent, int32_t inherited);

// RtsToWorldParts and ComposeWorldWithParent in one step, for what every frame does to every object.
void PlaceInWorld(CWorldParts& world, const CRts& local, const CWorldParts* parent, int32_t inherited);

// And back. A point heeds the translation flags only.
void MatrixToParentSpace(CMatrix4& matrix, const CWorldParts& parent, int32_t inherited);
void PointToParentSpace(CVector3<float>& point, const CMatrix4& parent, int32_t inherited);

}  // namespace QV
