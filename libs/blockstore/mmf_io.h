#pragma once

#include <string>
#include <string_view>

#include "libs/blockstore/block_io.h"

#pragma GCC visibility push(default)

namespace QV {

// A stream over a block of CMmf. The name it's given is that of the file whose content the block holds: files
// that the content refers to are looked for beside it.
class CMmfIo : public CBlockIo {
 public:
  CMmfIo() : CBlockIo(GetMmfStore()) {}

  // Sees to a block of at least this size and closes the stream; QV_S_FALSE when the present block will do.
  Result Create(uint32_t size, std::u16string_view name);
  Result Open(CMmfHandle handle, std::u16string_view name);  // as long as the whole block
  Result Save(std::u16string_view name);                     // closes the stream and returns to its start

  Result GetSearchDirectory(std::u16string& directory) const override;

 private:
  std::u16string fileName;
};

}  // namespace QV

#pragma GCC visibility pop
