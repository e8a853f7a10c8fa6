#include "engine/data/talk/talk_classes.h"

#include "engine/core/class_factory.h"
#include "engine/data/talk/talk_data.h"
#include "engine/data/talk/talk_template.h"

namespace QV {

void RegisterTalkClasses() {
  RegisterClasses<CTalkData, CTalkLayer, CTalkClip, CTalkTemplate, CTalkTemplateCollection>();
}

}  // namespace QV
