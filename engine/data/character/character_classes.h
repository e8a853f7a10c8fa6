#pragma once

namespace QV {

// Lets the plug-in load the records that are attached to characters.
void RegisterCharacterClasses();

}  // namespace QV
