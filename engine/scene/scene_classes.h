#pragma once

namespace QV {

// Lets the plug-in load scene objects and 2D vector shapes.
void RegisterSceneObjectClasses();

}  // namespace QV
