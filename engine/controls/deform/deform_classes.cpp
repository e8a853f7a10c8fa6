#include "engine/controls/deform/deform_classes.h"

#include "engine/controls/deform/blink_morph_control.h"
#include "engine/controls/deform/bone_skin_control.h"
#include "engine/controls/deform/connect_control.h"
#include "engine/controls/deform/ffd_control.h"
#include "engine/controls/deform/ffd_data.h"
#include "engine/controls/deform/ffd_data_clip_control.h"
#include "engine/controls/deform/ffd_data_control.h"
#include "engine/controls/deform/ffd_data_layer_control.h"
#include "engine/controls/deform/mesh_sel_control.h"
#include "engine/controls/deform/morph_control.h"
#include "engine/controls/deform/physics_soft_control.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterDeformClasses() {
  RegisterClasses<CFFDData, CFFDDataControl, CFFDDataLayerControl, CFFDDataClipControl, CShapeFFDControl,
                  CFFDControl, CBlinkMorphControl, CPhysicsSoftControl, CMeshSelControl, CConnectControl,
                  CConnectData, CMorphControl, CBoneSkinControl>();
}

}  // namespace QV
