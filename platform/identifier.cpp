#include "platform/identifier.h"

#include <atomic>

namespace QV {

uint64_t QueryUniqueID() {
  static constinit std::atomic<uint64_t> last = 0;
  return last.fetch_add(1, std::memory_order_relaxed) + 1;
}

}  // namespace QV
