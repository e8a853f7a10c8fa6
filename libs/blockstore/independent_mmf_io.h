#pragma once

#include <memory>
#include <string_view>

#include "libs/blockstore/block_io.h"
#include "libs/blockstore/independent_mmf.h"

#pragma GCC visibility push(default)

namespace QV {

// A stream over a block of an independent store, which it makes or shares with other streams. The store goes
// with the last of them.
class CIndependentMmfIo : public CBlockIo {
 public:
  CIndependentMmfIo();

  // A new store, whose files have this prefix and directory.
  Result Initialize(std::u16string_view prefix, std::u16string_view directory);
  // The other stream's store, block, position and size.
  Result Initialize(const CIndependentMmfIo& other);

  // Sees to a block of at least this size, closes the stream and returns to its start; QV_S_FALSE when the
  // present block will do.
  Result Create(uint32_t size);
  Result Open(uint32_t handle) { return OpenBlock(handle); }  // as long as the whole block
  Result Save() { return Rewind(); }                          // closes the stream and returns to its start

  Result SaveHeaderFile();
  Result LoadHeaderFile();

 private:
  struct Release {
    void operator()(CIndependentMmf* store) const { store->DecrementReferences(); }
  };
  void Share(CIndependentMmf* store);

  std::unique_ptr<CIndependentMmf, Release> shared;
};

}  // namespace QV

#pragma GCC visibility pop
