#pragma once

namespace QV {

// Lets the plug-in load the controls that deform meshes and shapes.
void RegisterDeformClasses();

}  // namespace QV
