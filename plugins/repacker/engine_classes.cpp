#include "plugins/repacker/engine_classes.h"

#include "engine/controls/morph/morph_classes.h"
#include "engine/data/character/character_classes.h"
#include "engine/data/physics/physics_classes.h"
#include "engine/data/project/project_classes.h"
#include "engine/data/talk/talk_classes.h"

namespace QV {

void RegisterEngineClasses() {
  RegisterSharedClasses();
  RegisterCharacterClasses();
  RegisterMorphClasses();
  RegisterPhysicsClasses();
  RegisterProjectClasses();
  RegisterTalkClasses();
}

}  // namespace QV
