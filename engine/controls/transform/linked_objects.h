#pragma once

#include <algorithm>
#include <functional>
#include <span>
#include <vector>

#include "engine/core/animation/key_search.h"
#include "engine/core/spatial/spatial.h"

// What the controls that follow other objects have in common.
namespace QV {

// Turns an object where it stands.
inline void TurnInPlace(CWorldParts& world, const CQuaternion& rotation) {
  const CMatrix3 turn = rotation.ToMatrix3();
  world.WorldRotate = MultiplyMatrix3(world.WorldRotate, turn);
  Matrix4SetRotation3(world.WorldMatrix, MultiplyMatrix3(Matrix4GetRotation3(world.WorldMatrix), turn));
}

// Raises the depth above that of the objects to which the keys around a time lead.
template <typename Key, typename GetObject>
Result RaiseDepthAboveLinks(Time time, const std::vector<Key>& keys, GetObject getObject,
                            DepthCounter& depth) {
  size_t index = 0;
  const bool isAhead = FindTimeIndex(time, std::span(keys), 0, index) == KeyMatch::BeforeFirst;
  for (const size_t end = std::min(keys.size(), index + (isAhead ? 1 : 2)); index < end; ++index) {
    CSpatial* object = std::invoke(getObject, keys[index]);
    if (!object) continue;
    if (const Result result = object->RaiseDataUpdateDepthWithParent(time, depth); result.Failed())
      return result;
  }
  return QV_S_OK;
}

}  // namespace QV
