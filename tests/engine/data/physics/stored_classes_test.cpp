/*
 * Runs the shared StoredClass suite over the classes that RegisterPhysicsClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/data/physics/physics_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Physics, StoredClass, ClassesOf(RegisterPhysicsClasses), StoredClassName);

}  // namespace QV::Testing
