#pragma once

namespace QV {

// Lets the plug-in load the controls of videos, images, lights and cameras, and the one that switches
// objects.
void RegisterMediaControlClasses();

}  // namespace QV
