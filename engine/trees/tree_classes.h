#pragma once

namespace QV {

// Lets the plug-in load trees, their instances and the wind.
void RegisterTreeClasses();

}  // namespace QV
