#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "base/result.h"
#include "libs/blockstore/block_store.h"

#pragma GCC visibility push(default)

namespace QV {

class CMmfManager;

// A block store of its own, with its own folder of temporary files, which go with it. Its handles are those
// of CMmf without a directory. Before Initialize it holds nothing and every request fails.
class CIndependentMmf final : public BlockStore {
 public:
  CIndependentMmf();
  ~CIndependentMmf();
  CIndependentMmf(const CIndependentMmf&) = delete;
  CIndependentMmf& operator=(const CIndependentMmf&) = delete;

  Result Initialize();

  // As CMmf::SetDirectory. Until then, files are named "QVTmp/QV_...", from the current directory on.
  bool SetDirectory(std::u16string_view prefix, std::u16string_view directory, uint32_t limit);

  // These work as those of CMmf.
  bool MemAlloc(uint32_t size, uint32_t& handle) override;
  void MemFree(uint32_t& handle) override;
  void* Map(uint32_t handle);
  void UnMap(uint32_t handle);
  void* MapWindow(uint32_t handle, uint32_t offset, uint32_t size) override;
  void UnMapWindow(uint32_t handle, void* view, uint32_t size);
  uint32_t GetSize(uint32_t handle) override;

  // The header file records the blocks, so that another store of the same directory and prefix, in this
  // process or after it died, can load them. It goes with the store. Loading asks for a store without blocks.
  Result SaveHeaderFile();
  Result LoadHeaderFile();

  // A store made with new can be shared: the last reference deletes it.
  void IncrementReferences() { ++references; }
  void DecrementReferences();
  uint32_t GetReferences() const { return references; }

 private:
  uint32_t references = 0;
  std::unique_ptr<CMmfManager> manager;
};

}  // namespace QV

#pragma GCC visibility pop
