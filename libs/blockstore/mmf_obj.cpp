#include "libs/blockstore/mmf_obj.h"

#include <algorithm>

#include "libs/blockstore/store_files.h"

namespace QV {
namespace {

constexpr uint32_t BLOCK_SIZE = 64 << 10;
constexpr uint64_t RESERVE_STEP = 4 << 20;

}  // namespace

CMmfObj::CMmfObj(std::string path, File opened, uint32_t size)
    : path(std::move(path)),
      file(std::move(opened)),
      size(size),
      mapping(file, size),
      blockSize(size == SHARED_SIZE ? BLOCK_SIZE : size),
      used(size / blockSize, '\0'),
      runs(used.size()),
      longestFree(used.size()) {}

void CMmfObj::DeleteFile() {
  if (!path.empty()) DeleteStoreFile(path);
  path.clear();
}

std::unique_ptr<CMmfObj> CMmfObj::Create(const std::string& folder, const std::string& prefix,
                                         uint32_t size) {
  std::string path;
  File file = CreateStoreFile(folder, prefix, path);
  if (!file) return nullptr;
  size = std::max(size, SHARED_SIZE);
  const bool sized = file.Resize(size);
  std::unique_ptr<CMmfObj> object(new CMmfObj(std::move(path), std::move(file), size));
  return sized && object->mapping.Data() ? std::move(object) : nullptr;
}

int CMmfObj::Alloc(uint32_t length) {
  const uint32_t count = (length - 1) / blockSize + 1;
  if (count > longestFree) return -1;
  for (size_t begin = used.find('\0'); begin != used.npos;) {
    const size_t end = std::min(used.find('\1', begin), used.size());
    if (end - begin >= count) {
      if (!Reserve((begin + count) * uint64_t{blockSize})) return -1;
      Take(begin, count);
      return begin;
    }
    begin = used.find('\0', end);
  }
  longestFree = count - 1;
  return -1;
}

// Without disk space of its own, a write to the mapping would end the process when the disk is full. Taking
// all of it at once would cost memory where temporary files live there.
bool CMmfObj::Reserve(uint64_t end) {
  if (end <= reserved) return true;
  end = std::min<uint64_t>(size, (end + RESERVE_STEP - 1) / RESERVE_STEP * RESERVE_STEP);
  if (!file.Reserve(reserved, end - reserved)) return false;
  reserved = end;
  return true;
}

void CMmfObj::Take(uint32_t block, uint32_t count) {
  std::fill_n(used.begin() + block, count, '\1');
  runs[block] = {mapping.Data() + size_t{block} * blockSize, count * blockSize};
  ++runCount;
}

void CMmfObj::Free(uint32_t block) {
  BlockRun* run = Find(block);
  if (!run) return;
  if (!isParents) {
    std::fill_n(used.begin() + block, run->size / blockSize, '\0');
    longestFree = used.size();
  }
  *run = {};
  --runCount;
}

void CMmfObj::LeaveToParent() {
  mapping.MakePrivate(file);
  KeepFile();
  longestFree = 0;
  isParents = true;
}

}  // namespace QV
