#include "engine/controls/style/style_classes.h"

#include "engine/controls/style/color_controls.h"
#include "engine/controls/style/fill_transform_controls.h"
#include "engine/controls/style/shape_morph_controls.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterStyleControlClasses() {
  RegisterClasses<CLineStyleControl, CFillStyleControl, CEdgeMorphControl, CGradientMorphControl,
                  CGradientFillStyleControl, CBitmapFillStyleControl>();
}

}  // namespace QV
