/*
 * Runs the shared StoredClass tests on the classes that RegisterEngineClasses registers, and
 * checks that none of NEWER_CLASSES has a factory.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/core/revision.h"
#include "plugins/repacker/engine_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Kelvanor2, StoredClass, ClassesOf(RegisterEngineClasses), StoredClassName);

TEST(OlderRevision, HasNoneOfTheNewerClasses) {
  for (const std::string_view name : NEWER_CLASSES) EXPECT_FALSE(GetClassFactoryMap().Find(name)) << name;
}

}  // namespace QV::Testing
