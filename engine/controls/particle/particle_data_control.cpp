#include "engine/controls/particle/particle_data_control.h"

#include "engine/core/record.h"
#include "engine/geometry/particles.h"

namespace QV {

void CParticleDataControl::Transfer(Record& record) {
  CDataControl::Transfer(record);
  record.Level(Info);
}

Result CParticleDataControl::SetTarget(CTamor* object) {
  if (object && !dynamic_cast<CParticles*>(object)) return QV_E_INVALIDARG;
  return CDataControl::SetTarget(object);
}

}  // namespace QV
