#pragma once

#include <cstdint>

#pragma GCC visibility push(default)

namespace QV {

// What windows and streams need of the place that holds their block.
class BlockStore {
 public:
  virtual bool MemAlloc(uint32_t size, uint32_t& handle) = 0;
  virtual void MemFree(uint32_t& handle) = 0;
  virtual void* MapWindow(uint32_t handle, uint32_t offset, uint32_t size) = 0;
  virtual uint32_t GetSize(uint32_t handle) = 0;

 protected:
  ~BlockStore() = default;
};

// The blocks of CMmf.
BlockStore* GetMmfStore();

}  // namespace QV

#pragma GCC visibility pop
