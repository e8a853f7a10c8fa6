/*
 * Counts the engine's requests for memory and refuses some of them, as the counters in the header
 * say. A refusal is a null pointer from malloc and realloc, and std::bad_alloc from new.
 */
#include "tests/system/allocations.h"

#include <new>

namespace {

bool IsGranted() {
  using namespace QV::Testing;
  ++allocations;
  // SIZE_MAX stands for no limit and is not counted down.
  if (allocationsLeft == SIZE_MAX) return true;
  // With 2 left and 1 refusal, two requests succeed, the third fails and all later ones succeed.
  if (allocationsLeft > 0) return allocationsLeft-- > 0;
  if (refusalsLeft == 0) return true;
  --refusalsLeft;
  return false;
}

}  // namespace

// The linker leads the engine's calls of malloc, realloc and new through these.
#pragma GCC visibility push(default)
extern "C" {
void* __real_malloc(size_t size);
void* __real_realloc(void* block, size_t size);
void* __real__Znwm(size_t size);
void* __wrap_malloc(size_t size) {
  return IsGranted() ? __real_malloc(size) : nullptr;
}
void* __wrap_realloc(void* block, size_t size) {
  return IsGranted() ? __real_realloc(block, size) : nullptr;
}
void* __wrap__Znwm(size_t size) {
  return IsGranted() ? __real__Znwm(size) : throw std::bad_alloc();
}
}
#pragma GCC visibility pop
