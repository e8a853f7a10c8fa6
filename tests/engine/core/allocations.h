/*
 * Counts the heap allocations made while some work runs, through the malloc hooks of a sanitizer
 * runtime.
 */
#pragma once

#include <cstddef>
#include <functional>

extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                                       void (*)(const volatile void*));

namespace QV::Testing {

// Only the sanitizer counts allocations.
inline bool CanCountAllocations() {
  return __sanitizer_install_malloc_and_free_hooks != nullptr;
}

// Call it where CanCountAllocations() holds; elsewhere the weak function is null. The hooks go in
// once, on the first call, and the counter is not set back, hence the difference.
inline size_t CountAllocations(const std::function<void()>& work) {
  static size_t allocations = 0;
  [[maybe_unused]] static const int installed = __sanitizer_install_malloc_and_free_hooks(
      [](const volatile void*, size_t) { ++allocations; }, [](const volatile void*) {});
  const size_t before = allocations;
  work();
  return allocations - before;
}

}  // namespace QV::Testing
