/*
 * Runs the StoredClass tests over the classes that RegisterMaterialControlClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/controls/material/material_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Material, StoredClass, ClassesOf(RegisterMaterialControlClasses), StoredClassName);

}  // namespace QV::Testing
