/*
 * Runs the shared StoredClass tests over the classes that RegisterNodeControlClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/controls/node/node_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Node, StoredClass, ClassesOf(RegisterNodeControlClasses), StoredClassName);

}  // namespace QV::Testing
