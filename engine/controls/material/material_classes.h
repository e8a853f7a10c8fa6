#pragma once

namespace QV {

// Lets the plug-in load the controls that animate materials and UVW maps.
void RegisterMaterialControlClasses();

}  // namespace QV
