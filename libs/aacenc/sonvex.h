#pragma once

#include <cstdint>

// Sonvex encodes 16-bit PCM audio as AAC. Open an encoder with a MusicEncoreConfig, write the stream header
// that it hands out (ADIF only; ADTS frames carry their own), encode 1024 samples per channel at a time,
// close it. The frame that a call returns holds the sound of the two calls before it: feed two frames of
// silence to get the end of a sound, and drop the first two frames that a decoder gives back.

enum EMusicEncoreCommand : int {
  MUSIC_ENCORE_OPEN = 0,    // record: MusicEncoreConfig
  MUSIC_ENCORE_ENCODE = 1,  // record: MusicEncoreFrame
  MUSIC_ENCORE_CLOSE = 3,   // no record
};

struct MusicEncoreConfig {
  int32_t sampleRate;     // one of the twelve rates of MPEG-4, 8000 to 96000
  int32_t channels;       // 1 to 6; of an odd count the first channel stands alone, the others are pairs
  int32_t bitsPerSample;  // of the caller's source; samples are always 16-bit
  int32_t reserved;
  int32_t lfe;                // not 0: the last channel is a low-frequency effects channel
  int32_t profile;            // 0 Main, 1 LC, 3 LTP
  int32_t toolFlags;          // 0x10: frames of constant size
  int32_t bitRatePerChannel;  // in bit/s
  int32_t headerType;         // 0 ADIF, 1 ADTS, else none
  int32_t adtsOriginal, adtsHome, adtsProtectionAbsent, adtsPrivate;
  int32_t unused[4];

  // Filled by opening; the bytes belong to the encoder and live until it is closed.
  int32_t samplesPerFrame, maxFrameBytes;
  const uint8_t* decoderConfig;  // an MPEG-4 "esds" box
  int32_t decoderConfigBytes;
  const uint8_t* header;
  int32_t headerBytes;
  int32_t opened;
};

struct MusicEncoreFrame {
  const int16_t* samples;  // interleaved
  int32_t inputBytes;      // not read
  uint8_t* output;         // has room for maxFrameBytes
  int32_t outputBytes, unused;
};

// Returns 0, or 1 on failure, mostly with a text of up to 41 characters in `message` (null when not wanted).
extern "C" __attribute__((visibility("default"))) int ZEVirovUrodor(void** handle, int command, void* record,
                                                                    char* message);
