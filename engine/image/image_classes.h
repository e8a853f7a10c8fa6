#pragma once

namespace QV {

// Makes the images of content files loadable.
void RegisterImageClasses();

}  // namespace QV
