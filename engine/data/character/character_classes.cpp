#include "engine/data/character/character_classes.h"

#include "engine/core/class_factory.h"
#include "engine/data/character/acc_data.h"
#include "engine/data/character/character_data.h"
#include "engine/data/character/deform_data.h"
#include "engine/data/character/facial_profile.h"
#include "engine/data/character/hair_data.h"
#include "engine/data/character/mo_graph_info.h"
#include "engine/data/character/morph_target_data.h"
#include "engine/data/character/spring_ctrl_data.h"
#include "engine/data/character/uv_map_data.h"

namespace QV {

void RegisterCharacterClasses() {
  RegisterClasses<CUVMapData, CCharacterData, CAccData, CDeformData, CHairData, CSpringCtrlData, CMoGraphInfo,
                  CFacialProfile, CMorphTargetData>();
  RegisterClass<CHairData>("CFaceData");
}

}  // namespace QV
