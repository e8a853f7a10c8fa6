/*
 * Runs the shared StoredClass suite over the classes that RegisterProjectClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/data/project/project_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Project, StoredClass, ClassesOf(RegisterProjectClasses), StoredClassName);

}  // namespace QV::Testing
