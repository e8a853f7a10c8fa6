#include "engine/controls/particle/particle_classes.h"

#include "engine/controls/particle/particle_atom_control.h"
#include "engine/controls/particle/particle_control.h"
#include "engine/controls/particle/particle_emit_control.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterParticleControlClasses() {
  RegisterClasses<CParticleAtomControl, CParticleEmitControl, CParticleControl>();
}

}  // namespace QV
