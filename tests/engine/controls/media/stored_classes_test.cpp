/*
 * Runs the StoredClass tests over the classes that RegisterMediaControlClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/controls/media/media_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Media, StoredClass, ClassesOf(RegisterMediaControlClasses), StoredClassName);

}  // namespace QV::Testing
