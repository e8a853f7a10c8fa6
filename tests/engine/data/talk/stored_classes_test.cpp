/*
 * Runs the shared StoredClass suite over the classes that RegisterTalkClasses registers.
 */
#include "tests/engine/core/stored_classes.h"

#include "engine/data/talk/talk_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Talk, StoredClass, ClassesOf(RegisterTalkClasses), StoredClassName);

}  // namespace QV::Testing
