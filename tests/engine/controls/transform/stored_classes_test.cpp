/*
 * Instantiates the StoredClass suite with what ClassesOf yields for RegisterTransformClasses.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/controls/transform/transform_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Transform, StoredClass, ClassesOf(RegisterTransformClasses), StoredClassName);

}  // namespace QV::Testing
