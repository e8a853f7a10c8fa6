#pragma once

#include <cstddef>

namespace QV {

// Whether the process may have so many more bytes of memory just now. Asking uses none of them.
bool HasMemoryFor(size_t bytes);

}  // namespace QV
