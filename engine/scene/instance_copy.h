#pragma once

#include "engine/core/spatial/spatial.h"

namespace QV {

// A clone of an object and all below it that shares the shapes and the data of layered meshes with its
// source.
Result MakeInstanceCopy(const CSpatial& source, CPointer<CSpatial>& copy);

}  // namespace QV
