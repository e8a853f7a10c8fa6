#include "plugins/repacker/engine_classes.h"

#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "engine/data/character/character_classes.h"
#include "engine/data/project/project_classes.h"
#include "engine/data/talk/talk_classes.h"
#include "engine/geometry/geometry_classes.h"
#include "engine/image/image_classes.h"
#include "engine/scene/scene_classes.h"
#include "engine/trees/tree_classes.h"

namespace QV {

void RegisterEngineClasses() {
  RegisterCharacterClasses();
  RegisterCoreClasses();
  RegisterGeometryClasses();
  RegisterImageClasses();
  RegisterProjectClasses();
  RegisterSceneObjectClasses();
  RegisterTalkClasses();
  RegisterTransformClasses();
  RegisterTreeClasses();
}

}  // namespace QV
