#pragma once

namespace QV {

// Lets the plug-in load the records of lip-sync.
void RegisterTalkClasses();

}  // namespace QV
