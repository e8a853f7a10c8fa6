#include "engine/controls/material/material_classes.h"

#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/material/material_control.h"
#include "engine/controls/material/material_layer_control.h"
#include "engine/controls/material/material_uv_control.h"
#include "engine/controls/material/uvw_map_controls.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterMaterialControlClasses() {
  RegisterClasses<CMaterialAttributeControl, CMaterialUVControl, CMaterialLayerControl, CMaterialControl,
                  CUvwMapControl, CUvwMapClipControl>();
  RegisterClass<CUvwMapControl>("CTriMeshUVWMapControl");
}

}  // namespace QV
