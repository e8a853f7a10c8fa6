#pragma once

#include <cstdint>

#include "libs/blockstore/block_store.h"
#include "libs/blockstore/mmf.h"

#pragma GCC visibility push(default)

namespace QV {

inline constexpr uint32_t DEFAULT_WINDOW_SIZE = 16 << 20;

// Keeps a block mapped while it lives. Arrays are either in a block or on the heap: GetMapAddress takes the
// heap pointer and answers where the bytes are.
class CQVSmartMap {
 public:
  explicit CQVSmartMap(CMmfHandle handle) : handle(handle), view(static_cast<uint8_t*>(CMmf::Map(handle))) {}
  ~CQVSmartMap() {
    if (view) CMmf::UnMap(handle);
  }
  CQVSmartMap(const CQVSmartMap&) = delete;
  CQVSmartMap& operator=(const CQVSmartMap&) = delete;

  uint8_t* GetMapAddress(uint8_t* fallback) const { return view ? view : fallback; }
  const uint8_t* GetMapAddress(const uint8_t* fallback) const { return view ? view : fallback; }

 private:
  CMmfHandle handle;
  uint8_t* view;
};

// Goes over a block of a store in windows of a given size; 0 is the default size.
class CIndependentSmartMap {
 public:
  CIndependentSmartMap(uint32_t handle, uint32_t windowSize, BlockStore* store)
      : store(store), handle(handle), windowSize(windowSize ? windowSize : DEFAULT_WINDOW_SIZE) {}

  // The window at the offset, which ends with the block; null beyond it. For an array that is in no block,
  // give its data instead.
  uint8_t* GetMapAddress(uint8_t* data, uint32_t offset) const;

 private:
  BlockStore* store;
  uint32_t handle;
  uint32_t windowSize;
};

// The same for a block of CMmf.
class CQVSmartWindowMap : public CIndependentSmartMap {
 public:
  CQVSmartWindowMap(CMmfHandle handle, uint32_t windowSize)
      : CIndependentSmartMap(handle, windowSize, GetMmfStore()) {}
};

}  // namespace QV

#pragma GCC visibility pop
