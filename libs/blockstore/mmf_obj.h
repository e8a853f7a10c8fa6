#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "base/value_stream.h"
#include "platform/file_mapping.h"

namespace QV {

// Consecutive blocks that were handed out as one; size 0 where none begins.
struct BlockRun {
  std::byte* data = nullptr;
  uint32_t size = 0;
  int32_t mapCount = 0;
};

// A temporary file in memory, from which runs of blocks are handed out. A shared one has 1024 blocks of 64
// KiB, a dedicated one a single block of just the size that was asked for. The whole file stays mapped while
// the object lives: address space costs nothing, and the system still writes out and drops what memory has no
// room for.
class CMmfObj {
 public:
  static constexpr uint32_t SHARED_SIZE = 64 << 20;  // larger requests get a dedicated file

  // A new file that has room for size bytes; null when it can't be made.
  static std::unique_ptr<CMmfObj> Create(const std::string& folder, const std::string& prefix, uint32_t size);
  ~CMmfObj() { DeleteFile(); }
  void DeleteFile();  // and its folder when that's empty; the blocks stay as they are

  uint32_t Size() const { return size; }
  bool Empty() const { return runCount == 0; }
  bool Full() const { return longestFree == 0; }

  // The first block of the first run that has room for size bytes; -1 when there is none.
  int Alloc(uint32_t size);
  void Free(uint32_t block);

  // Null when no run begins at the block.
  BlockRun* Find(uint32_t block) {
    return block < runs.size() && runs[block].size > 0 ? &runs[block] : nullptr;
  }

  // An object's record in a header file. A slot without an object has one too, since handles count the slots.
  static Result Save(const CMmfObj* object, CValueStream& stream);
  static Result Load(CValueStream& stream, const std::string& folder, const std::string& prefix,
                     std::unique_ptr<CMmfObj>& object);
  void KeepFile() { path.clear(); }

  // In the child of a fork: the file is its parent's, which doesn't see what the child writes there.
  void LeaveToParent();

 private:
  CMmfObj(std::string path, File file, uint32_t size);

  bool Reserve(uint64_t end);
  void Take(uint32_t block, uint32_t count);
  Result LoadRuns(CValueStream& stream);

  std::string path;
  File file;
  uint32_t size;
  FileMapping mapping;
  uint32_t blockSize;
  std::string used;            // a byte for each block, 1 or 0
  std::vector<BlockRun> runs;  // by first block
  uint32_t runCount = 0;
  uint32_t longestFree;   // no more free blocks than this follow each other
  uint64_t reserved = 0;  // the disk space of so many bytes is ours
  bool isParents = false;
};

}  // namespace QV
