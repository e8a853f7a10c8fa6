#include "engine/controls/particle/particle_data_control.h"

#include "engine/geometry/particles.h"

namespace QV {

Result CParticleDataControl::SetTarget(CTamor* object) {
  if (object && !dynamic_cast<CParticles*>(object)) return QV_E_INVALIDARG;
  return CDataControl::SetTarget(object);
}

}  // namespace QV
