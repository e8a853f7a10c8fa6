#include "engine/controls/node/node_classes.h"

#include "engine/controls/node/combination_map.h"
#include "engine/controls/node/node_attribute_control.h"
#include "engine/controls/node/node_channel_clip_controls.h"
#include "engine/controls/node/node_channel_key_controls.h"
#include "engine/controls/node/node_clip_controls.h"
#include "engine/controls/node/node_layer_control.h"
#include "engine/controls/node/node_map_controls.h"
#include "engine/controls/node/node_mask_controls.h"
#include "engine/controls/node/node_patch_control.h"
#include "engine/controls/node/node_sel_control.h"
#include "engine/controls/node/post_effect_control.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterNodeControlClasses() {
  RegisterClasses<CLayerDataMap, CPatchDataMap, CNodeChannelKeyBaseControl, CNodeLayerChannelKeyControl,
                  CNodePatchChannelKeyControl, CNodeLayerChannelClipControl, CNodePatchChannelClipControl,
                  CNodeMapKeyControl, CNodeMapBaseControl, CNodeLayerMapControl, CNodePatchObjMapControl,
                  CNodePatchControl, CNodeLayerControl, CNodeAttributeControl, CNodeSelControl,
                  CNodePatchClipControl, CNodeLayerClipControl, CNodeSelDataClipControl, CNodeMaskControl,
                  CNodeMaskClipControl, CNodeMaskLayerControl, CPostEffectControl>();
}

}  // namespace QV
