/*
 * Runs the shared stored-class tests over the registered data control classes.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/controls/data/data_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Data, StoredClass, ClassesOf(RegisterDataControlClasses), StoredClassName);

}  // namespace QV::Testing
