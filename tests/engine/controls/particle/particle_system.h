/*
 * Builds a particle system that is emitting, has geometry data and room for the given quantity,
 * and carries the given controls.
 */
#pragma once

#include <cstdint>
#include <initializer_list>

#include "engine/core/animation/control.h"
#include "engine/geometry/particles.h"

namespace QV::Testing {

// An emitting particle system; null when it can't be made.
inline CPointer<CParticles> MakeSystem(int32_t quantity, std::initializer_list<CControl*> controls) {
  const auto system = MakeObject<CParticles>();
  system->IsEmitting = true;
  bool made = system->SetSingleGeometryData(MakeObject<CGeometryData>()).Ok() &&
              system->SetMaxQuantity(quantity).Ok();
  // One failure is enough for null, though later controls are still added.
  for (CControl* control : controls) made &= system->AddControl(control).Ok();
  return made ? system : nullptr;
}

}  // namespace QV::Testing
