#pragma once

#include <gtest/gtest.h>

#include "engine/core/base.h"

namespace QV::Testing {

// A clone whose links have been led to the copies: those of its parts, and those that the map has already.
template <typename T>
CPointer<T> CloneOf(const T& object, PointerMap& map) {
  CPointer<CBase> clone;
  EXPECT_EQ(object.CloneWithMap(clone, map), QV_S_OK);
  EXPECT_EQ(CBase::RemapReferencesInTree(clone, map), QV_S_OK);
  return static_cast<T*>(clone.Get());
}
template <typename T>
CPointer<T> CloneOf(const T& object, PointerMap&& map = {}) {
  return CloneOf(object, map);
}

template <typename T>
CPointer<T> CopyOf(const T& object) {
  CPointer<CBase> copy;
  EXPECT_EQ(object.CreateCopy(copy), QV_S_OK);
  return static_cast<T*>(copy.Get());
}

}  // namespace QV::Testing
