#pragma once

namespace QV {

// Lets the plug-in load the controls of the lines, fills and edges of 2D shapes.
void RegisterStyleControlClasses();

}  // namespace QV
