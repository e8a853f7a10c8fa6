#include "libs/blockstore/mmf_io.h"

#include "base/files.h"

namespace QV {

Result CMmfIo::Create(uint32_t length, std::u16string_view name) {
  fileName = name;
  return CreateBlock(length);
}

Result CMmfIo::Open(CMmfHandle block, std::u16string_view name) {
  const Result result = OpenBlock(block);
  if (result.Ok()) fileName = name;
  return result;
}

Result CMmfIo::Save(std::u16string_view name) {
  fileName = name;
  return Rewind();
}

Result CMmfIo::GetSearchDirectory(std::u16string& directory) const {
  directory = GetFolderOfFile(fileName);
  return QV_S_OK;
}

}  // namespace QV
