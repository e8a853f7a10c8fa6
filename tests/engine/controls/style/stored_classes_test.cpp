/*
 * Runs the shared StoredClass tests over the style control classes that get registered.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/controls/style/style_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Style, StoredClass, ClassesOf(RegisterStyleControlClasses), StoredClassName);

}  // namespace QV::Testing
