#include "engine/controls/transform/transform_classes.h"

#include "engine/controls/transform/blink_control.h"
#include "engine/controls/transform/camera_keyframe_control.h"
#include "engine/controls/transform/flexi_control.h"
#include "engine/controls/transform/keyframe_clip_control.h"
#include "engine/controls/transform/keyframe_control.h"
#include "engine/controls/transform/link_control.h"
#include "engine/controls/transform/look_at_control.h"
#include "engine/controls/transform/path_control.h"
#include "engine/controls/transform/rts_clip_control.h"
#include "engine/controls/transform/rts_layer_control.h"
#include "engine/controls/transform/rts_offset_control.h"
#include "engine/controls/transform/rts_selector_control.h"
#include "engine/controls/transform/rts_switcher_control.h"
#include "engine/controls/transform/share_control.h"
#include "engine/controls/transform/spring_control.h"
#include "engine/controls/transform/spring_state_controls.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterTransformClasses() {
  RegisterClasses<CKeyframeControl, CKeyframeClipControl, CRTSClipControl, CRTSLayerControl,
                  CRTSSwitcherControl, CRTSSelectorControl, CRTSOffsetControl, CBlinkControl,
                  CCameraKeyframeControl, CLookAtControl, CLinkControl, CShareControl, CPathControl,
                  CSpringControl, CSpringData, CSpringStateKeyControl, CSpringStateClipControl, CFlexiControl,
                  CFlexiData>();
}

}  // namespace QV
