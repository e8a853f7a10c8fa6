#include "plugins/repacker/engine_classes.h"

#include "engine/data/character/character_classes.h"
#include "engine/data/project/project_classes.h"
#include "engine/data/talk/talk_classes.h"

namespace QV {

void RegisterEngineClasses() {
  RegisterSharedClasses();
  RegisterCharacterClasses();
  RegisterProjectClasses();
  RegisterTalkClasses();
}

}  // namespace QV
