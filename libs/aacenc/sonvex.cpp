#include "libs/aacenc/sonvex.h"

#include <cstring>
#include <new>

#include "libs/aacenc/encoder.h"

namespace Sonvex {
namespace {

Failure Open(void** handle, MusicEncoreConfig& config) {
  std::unique_ptr<Encoder> encoder;
  const Failure failure = Encoder::Open(config, encoder);
  if (failure == nullptr) *handle = encoder.release();
  return failure;
}

Failure Run(void** handle, int command, void* record) {
  switch (command) {
    case MUSIC_ENCORE_OPEN:
      return Open(handle, *static_cast<MusicEncoreConfig*>(record));
    case MUSIC_ENCORE_ENCODE:
      return static_cast<Encoder*>(*handle)->EncodeFrame(*static_cast<MusicEncoreFrame*>(record));
    case MUSIC_ENCORE_CLOSE:
      delete static_cast<Encoder*>(*handle);
      *handle = nullptr;
      return nullptr;
    default:
      return nullptr;
  }
}

}  // namespace
}  // namespace Sonvex

int ZEVirovUrodor(void** handle, int command, void* record, char* message) {
  Sonvex::Failure failure;
  try {
    failure = Sonvex::Run(handle, command, record);
  } catch (const std::bad_alloc&) {
    failure = "failed to allocate pAudioBuffer";
  }
  if (failure == nullptr) return 0;
  if (message != nullptr && *failure != '\0') std::strcpy(message, failure);
  return 1;
}
