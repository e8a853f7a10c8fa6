#include "engine/geometry/geometry_classes.h"

#include "engine/core/core_classes.h"
#include "tests/engine/core/stored_classes.h"

namespace QV::Testing {

// The tests' files have objects of the core too.
[[maybe_unused]] const bool coreIsRegistered = (RegisterCoreClasses(), true);

INSTANTIATE_TEST_SUITE_P(Geometry, StoredClass, ClassesOf(RegisterGeometryClasses), StoredClassName);

}  // namespace QV::Testing
