#include "engine/audio/audio_classes.h"

#include "engine/audio/audio_cue.h"
#include "engine/audio/audio_data.h"
#include "engine/audio/audio_instance.h"
#include "engine/audio/audio_source.h"
#include "engine/audio/audio_track.h"
#include "engine/audio/voice_filter_data.h"
#include "engine/core/class_factory.h"

namespace QV {

void RegisterAudioClasses() {
  RegisterClasses<CAudioData, CAudioCue, CAudioTrack, CAudioSource, CAudioInstance, CQVVoiceFilterData>();
}

}  // namespace QV
