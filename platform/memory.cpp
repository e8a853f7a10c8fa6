#include "platform/memory.h"

#include <sys/mman.h>

namespace QV {

bool HasMemoryFor(size_t bytes) {
  void* trial =
      mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  return trial != MAP_FAILED && munmap(trial, bytes) == 0;
}

}  // namespace QV
