/*
 * Runs the shared stored-class tests on what RegisterImageClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/image/image_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Image, StoredClass, ClassesOf(RegisterImageClasses), StoredClassName);

}  // namespace QV::Testing
