#include "plugins/repacker/engine_classes.h"

#include "engine/audio/audio_classes.h"
#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "engine/geometry/geometry_classes.h"
#include "engine/image/image_classes.h"
#include "engine/scene/scene_classes.h"

namespace QV {

void RegisterEngineClasses() {
  RegisterCoreClasses();
  RegisterAudioClasses();
  RegisterGeometryClasses();
  RegisterImageClasses();
  RegisterSceneObjectClasses();
  RegisterTransformClasses();
}

}  // namespace QV
