#pragma once

namespace QV {

// Lets the plug-in load bodies, joints, soft bodies, rag dolls and drop shadows.
void RegisterPhysicsClasses();

}  // namespace QV
