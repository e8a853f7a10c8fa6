#pragma once

namespace QV {

// Lets the plug-in load the classes of the core.
void RegisterCoreClasses();

}  // namespace QV
