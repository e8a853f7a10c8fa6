#include "engine/image/image_classes.h"

#include "engine/core/class_factory.h"
#include "engine/image/animated_image.h"
#include "engine/image/image.h"
#include "engine/image/thumbnail.h"

namespace QV {

void RegisterImageClasses() {
  RegisterClasses<CImage, CAnmImage, CThumbnail>();
}

}  // namespace QV
