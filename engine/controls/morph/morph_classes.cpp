#include "engine/controls/morph/morph_classes.h"

#include "engine/controls/morph/morph_weight_controls.h"
#include "engine/controls/morph/morpher_control.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterMorphClasses() {
  RegisterClasses<CMorphData, CMorpherControl, CMorphWeightKeyControl, CMorphWeightClipControl,
                  CMorphWeightLayerControl>();
}

}  // namespace QV
