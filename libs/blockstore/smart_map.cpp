#include "libs/blockstore/smart_map.h"

#include <algorithm>

namespace QV {

uint8_t* CIndependentSmartMap::GetMapAddress(uint8_t* data, uint32_t offset) const {
  if (data) return data + offset;
  const uint32_t size = store->GetSize(handle);
  if (offset >= size) return nullptr;
  return static_cast<uint8_t*>(store->MapWindow(handle, offset, std::min(windowSize, size - offset)));
}

}  // namespace QV
