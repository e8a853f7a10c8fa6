#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "libs/blockstore/mmf_obj.h"

namespace QV {

// A storage directory: the mapping objects whose files lie in one folder, and the handles of their blocks. A
// handle is the object's slot + 1 in the upper 16 bits and the run's first block + 1 in the lower ones, so
// none is below 65,537. Any thread may call; a handle that names no block answers null, 0 or nothing.
class CMmfManager {
 public:
  ~CMmfManager() { DeleteFiles(); }

  // All of them, and no more are made. The blocks stay as they are.
  void DeleteFiles();

  // Applies to the files that are made from now on. A limit of 0 is none. Refuses empty names and the
  // system's folder for temporary files itself.
  bool SetDirectory(std::u16string_view prefix, std::u16string_view directory, uint32_t limit);
  std::u16string Directory();

  bool Alloc(uint32_t size, uint32_t& handle);
  void Free(uint32_t handle);

  void* Map(uint32_t handle);
  void UnMap(uint32_t handle);
  void* MapWindow(uint32_t handle, uint32_t offset, uint32_t size);
  uint32_t GetSize(uint32_t handle);
  int32_t GetRefCount(uint32_t handle);

  // Around a fork. Nobody else changes the store meanwhile.
  void BeforeFork();
  void AfterFork(bool isChild);

  // The header file says which blocks there are, so that another store can take over their files.
  Result SaveHeaderFile();
  Result LoadHeaderFile();  // into a store that has no blocks yet

 private:
  BlockRun* Find(uint32_t handle);
  bool Exceeds(uint32_t size) const { return isClosed || (limit != 0 && used + size > limit); }
  std::string Folder() const;
  std::u16string HeaderPath() const;
  Result LoadObjects(CValueStream& stream);

  std::mutex mutex;
  std::vector<std::unique_ptr<CMmfObj>> objects;  // by slot; null where the next one may go
  size_t firstWithRoom = 0;                       // the slots before it have no free block
  std::u16string prefix = u"QV_";
  std::u16string directory = u"QVTmp/";
  uint32_t limit = 0;
  uint64_t used = 0;  // bytes of all files
  bool hasHeader = false;
  bool isClosed = false;
};

}  // namespace QV
