#include "engine/data/project/project_classes.h"

#include "engine/core/class_factory.h"
#include "engine/data/project/clip_link_data.h"
#include "engine/data/project/environment_data.h"
#include "engine/data/project/project_data.h"

namespace QV {

void RegisterProjectClasses() {
  RegisterClasses<CProjectData, CWaterData, CSkyData, CClipLinkData, CPostEffectData, CLightData>();
}

}  // namespace QV
