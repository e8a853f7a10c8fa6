#include "engine/controls/data/data_classes.h"

#include "engine/controls/data/data_clip_control.h"
#include "engine/controls/data/data_description_control.h"
#include "engine/controls/data/data_selector_control.h"
#include "engine/controls/data/data_switcher_control.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterDataControlClasses() {
  RegisterClasses<CDataClipControl, CDataSwitcherControl, CDataSelectorControl, CDataDescriptionControl>();
}

}  // namespace QV
