#pragma once

#include <cstddef>
#include <cstdint>

// Decodes AAC streams with an ADIF header or in ADTS frames: open a decoder on the first bytes, then give it
// what follows those that it has consumed, frame by frame. Channels come in the order in which they are
// coded.
namespace QV {

enum EMusicDecoreCommand : int {
  MUSIC_DECORE_OPEN = 0,    // record: MusicDecoreConfig
  MUSIC_DECORE_DECODE = 1,  // record: MusicDecoreFrame
  MUSIC_DECORE_CLOSE = 3,   // no record
};

enum EMusicDecoreResult : int {
  MUSIC_DECORE_OK = 0,
  MUSIC_DECORE_FAILED = 1,   // damaged data, or none left
  MUSIC_DECORE_MISSING = 2,  // the header is sound, but this machine has nothing to decode with
  MUSIC_DECORE_NO_MEMORY = 3,
};

inline constexpr size_t MUSIC_DECORE_MAX_CHANNELS = 8;
inline constexpr size_t MUSIC_DECORE_MAX_SAMPLES = 2048;  // of a channel in a frame
inline constexpr size_t MUSIC_DECORE_MESSAGE_SIZE = 64;

struct MusicDecoreConfig {
  const std::byte* input;
  size_t inputBytes;

  // What the header says; no channels where it leaves them to the frames.
  int32_t sampleRate = 0, channels = 0;
  size_t consumedBytes = 0;
};

struct MusicDecoreFrame {
  const std::byte* window;  // holds a whole frame at least
  size_t windowBytes;
  int16_t* samples;  // interleaved; has room for the largest frame

  size_t pcmBytes = 0;
  size_t consumedBytes = 0;
  int32_t sampleRate = 0, channels = 0;  // high-efficiency streams have more of them than their header says
};

// Answers an EMusicDecoreResult, and for a failure a text in `message` unless that is null.
int VARuzezOzidev(void** handle, int command, void* record, char* message);

}  // namespace QV
