#pragma once

namespace QV {

// Lets the plug-in load the controls that arrange data controls of any kind, and the description control.
void RegisterDataControlClasses();

}  // namespace QV
