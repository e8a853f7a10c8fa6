/*
 * Runs the StoredClass tests over the classes ClassesOf gets from RegisterCharacterClasses.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/data/character/character_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Character, StoredClass, ClassesOf(RegisterCharacterClasses), StoredClassName);

}  // namespace QV::Testing
