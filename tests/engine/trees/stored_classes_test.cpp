/*
 * Runs the StoredClass suite on the classes obtained from RegisterTreeClasses.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/trees/tree_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Trees, StoredClass, ClassesOf(RegisterTreeClasses), StoredClassName);

}  // namespace QV::Testing
