#pragma once

namespace QV {

// Lets the plug-in load the records of a project and of its environment.
void RegisterProjectClasses();

}  // namespace QV
