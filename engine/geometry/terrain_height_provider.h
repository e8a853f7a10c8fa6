#pragma once

#include "engine/core/math/vector.h"

namespace QV {

// Knows the ground of the scene, in world space.
class CTerrainHeightProvider {
 public:
  // The height and the unit normal of the ground at x, y. False where there is no ground, and both stay as
  // they were.
  virtual bool QueryHeight(float x, float y, float& z, CVector3<float>& normal) const = 0;

 protected:
  ~CTerrainHeightProvider();  // CPath::TerrainProvider forgets it
};

}  // namespace QV
