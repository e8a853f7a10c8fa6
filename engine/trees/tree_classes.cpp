#include "engine/trees/tree_classes.h"

#include "engine/core/class_factory.h"
#include "engine/trees/tree.h"
#include "engine/trees/tree_instance.h"
#include "engine/trees/wind.h"

namespace QV {

void RegisterTreeClasses() {
  RegisterClasses<CTree, CTreeInstance, CWind>();
}

}  // namespace QV
