#pragma once

namespace QV {

// Lets the plug-in load geometry and terrain objects.
void RegisterGeometryClasses();

}  // namespace QV
