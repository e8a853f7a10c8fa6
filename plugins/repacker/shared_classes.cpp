#include "engine/audio/audio_classes.h"
#include "engine/controls/data/data_classes.h"
#include "engine/controls/deform/deform_classes.h"
#include "engine/controls/material/material_classes.h"
#include "engine/controls/media/media_classes.h"
#include "engine/controls/node/node_classes.h"
#include "engine/controls/particle/particle_classes.h"
#include "engine/controls/style/style_classes.h"
#include "engine/controls/transform/transform_classes.h"
#include "engine/core/core_classes.h"
#include "engine/geometry/geometry_classes.h"
#include "engine/image/image_classes.h"
#include "engine/scene/scene_classes.h"
#include "engine/trees/tree_classes.h"
#include "plugins/repacker/engine_classes.h"

namespace QV {

void RegisterSharedClasses() {
  RegisterAudioClasses();
  RegisterCoreClasses();
  RegisterDataControlClasses();
  RegisterDeformClasses();
  RegisterGeometryClasses();
  RegisterImageClasses();
  RegisterMaterialControlClasses();
  RegisterMediaControlClasses();
  RegisterNodeControlClasses();
  RegisterParticleControlClasses();
  RegisterSceneObjectClasses();
  RegisterStyleControlClasses();
  RegisterTransformClasses();
  RegisterTreeClasses();
}

}  // namespace QV
