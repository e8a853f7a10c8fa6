#pragma once

namespace QV {

// Makes the sounds of content files loadable.
void RegisterAudioClasses();

}  // namespace QV
