/*
 * Runs the shared StoredClass tests over the particle control classes that get registered.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/controls/particle/particle_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Particle, StoredClass, ClassesOf(RegisterParticleControlClasses), StoredClassName);

}  // namespace QV::Testing
