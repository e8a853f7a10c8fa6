/*
 * Runs the stored-class checks on everything that RegisterCoreClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/core/core_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Core, StoredClass, ClassesOf(RegisterCoreClasses), StoredClassName);

}  // namespace QV::Testing
