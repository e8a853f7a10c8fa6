#include "tests/engine/core/stored_classes.h"

#include "engine/controls/morph/morph_classes.h"

namespace QV::Testing {

INSTANTIATE_TEST_SUITE_P(Morph, StoredClass, ClassesOf(RegisterMorphClasses), StoredClassName);

}  // namespace QV::Testing
