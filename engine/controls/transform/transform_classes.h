#pragma once

namespace QV {

// Lets the plug-in load the controls that move spatial objects.
void RegisterTransformClasses();

}  // namespace QV
