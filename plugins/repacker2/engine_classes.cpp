#include "plugins/repacker/engine_classes.h"

#include "engine/core/class_factory.h"
#include "plugins/repacker2/classes/clip_controls.h"
#include "plugins/repacker2/classes/height_map.h"
#include "plugins/repacker2/classes/quad_tree.h"

namespace QV {

void RegisterEngineClasses() {
  RegisterSharedClasses();
  RegisterClasses<CQuadTree, CHeightData, Older::CHeightMap, CParticleClipControl, CMaterialClipControl>();
}

}  // namespace QV
