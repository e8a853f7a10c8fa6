/*
 * Runs the StoredClass tests for the classes that RegisterSceneObjectClasses registers.
 */
#include "engine/scene/scene_classes.h"

#include "tests/engine/core/stored_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Scene, StoredClass, ClassesOf(RegisterSceneObjectClasses), StoredClassName);

}  // namespace QV::Testing
