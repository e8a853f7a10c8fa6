#pragma once

#include "engine/core/animation/control.h"
#include "engine/core/spatial/geometry.h"

namespace QV {

// Lets a control work on its target. QV_E_INVALIDARG without one; one of another class is left alone.
template <typename Target, typename Work>
Result WithTarget(const CControl& control, Work work) {
  if (!control.Object) return QV_E_INVALIDARG;
  Target* target = control.GetTargetAs<Target>();
  return target ? work(*target) : QV_S_FALSE;
}

// Has a control's geometry take its bound from the deformed vertices. Clips and switchers don't update their
// sources, so ApplyControls has to say it too.
inline Result MarkTargetDynamic(const CControl& control) {
  return WithTarget<CGeometry>(control, [](CGeometry& geometry) {
    geometry.IsDynamic = true;
    return QV_S_OK;
  });
}

}  // namespace QV
