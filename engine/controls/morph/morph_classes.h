#pragma once

namespace QV {

// Lets the plug-in load morph targets and the controls that apply them.
void RegisterMorphClasses();

}  // namespace QV
