#pragma once

namespace QV {

// Lets the plug-in load the controls of selector nodes and of post effects.
void RegisterNodeControlClasses();

}  // namespace QV
