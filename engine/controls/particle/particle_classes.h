#pragma once

namespace QV {

// Lets the plug-in load the controls of particle systems.
void RegisterParticleControlClasses();

}  // namespace QV
