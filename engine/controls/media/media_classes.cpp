#include "engine/controls/media/media_classes.h"

#include "engine/controls/media/anm_image_control.h"
#include "engine/controls/media/boolean_control.h"
#include "engine/controls/media/camera_control.h"
#include "engine/controls/media/environment_controls.h"
#include "engine/controls/media/light_control.h"
#include "engine/controls/media/light_range_controls.h"
#include "engine/controls/media/video_controls.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterMediaControlClasses() {
  RegisterClasses<CVideoTrackControl, CVideoControl, CImageLightControl, CHDRControl, CAnmImageControl,
                  CLightControl, CPointLightControl, CSpotLightControl, CCameraControl, CBooleanControl>();
}

}  // namespace QV
