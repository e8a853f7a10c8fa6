/*
 * Runs the shared StoredClass suite over every class that RegisterDeformClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/controls/deform/deform_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Deform, StoredClass, ClassesOf(RegisterDeformClasses), StoredClassName);

}  // namespace QV::Testing
