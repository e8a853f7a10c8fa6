#include "libs/blockstore/mmf.h"

#include <pthread.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <memory>
#include <mutex>

#include "base/files.h"
#include "libs/blockstore/block_store.h"
#include "libs/blockstore/mmf_manager.h"
#include "libs/blockstore/store_files.h"

namespace QV {
namespace {

using Directories = std::array<CMmfManager, 4>;

constinit std::atomic<Directories*> directories = nullptr;
constinit std::mutex making;  // a fork holds it, too: its child must not find them half made
constinit std::atomic<bool> isOver = false;

// Runs after the destructors of all static objects. Other threads use their blocks until the process is gone.
[[gnu::destructor]] void DeleteFiles() {
  isOver = true;
  if (!directories) return;
  for (CMmfManager& directory : *directories) directory.DeleteFiles();
}

Directories& GetDirectories() {
  if (Directories* made = directories) return *made;
  const std::scoped_lock lock(making);
  if (!directories) {
    auto made = std::make_unique<Directories>();
    for (CMmfManager& directory : *made) directory.SetDirectory(u"QV_", GetTemporaryPath() + u"QVTmp/", 0);
    directories = made.release();
    if (isOver) DeleteFiles();
  }
  return *directories;
}

void BeforeFork() {
  making.lock();
  if (!directories) return;
  for (CMmfManager& directory : *directories) directory.BeforeFork();
}

template <bool IsChild>
void AfterFork() {
  if (directories) {
    for (CMmfManager& directory : *directories) directory.AfterFork(IsChild);
  }
  making.unlock();
}

// As early as can be: before a fork, the store is locked after the host's own locks.
[[gnu::constructor]] void WatchForks() {
  pthread_atfork(BeforeFork, AfterFork<false>, AfterFork<true>);
}

CMmfManager& DirectoryOf(CMmfHandle handle) {
  return GetDirectories()[handle >> 30];
}

constexpr uint32_t WithoutDirectory(CMmfHandle handle) {
  return handle & 0x3FFFFFFF;
}

bool IsDirectory(int index) {
  return index >= 0 && index < static_cast<int>(std::tuple_size_v<Directories>);
}

std::string FolderName(std::u16string_view directory) {
  return NativePath(directory) + '/';
}

class MmfStore final : public BlockStore {
  bool MemAlloc(uint32_t size, uint32_t& handle) override { return CMmf::MemAlloc(size, handle); }
  void MemFree(uint32_t& handle) override { CMmf::MemFree(handle); }
  void* MapWindow(uint32_t handle, uint32_t offset, uint32_t size) override {
    return CMmf::MapWindow(handle, offset, size);
  }
  uint32_t GetSize(uint32_t handle) override { return CMmf::GetSize(handle); }
};

}  // namespace

BlockStore* GetMmfStore() {
  static constinit MmfStore store;
  return &store;
}

bool CMmf::SetDirectory(int index, std::u16string_view prefix, std::u16string_view directory,
                        uint32_t limit) {
  return IsDirectory(index) && GetDirectories()[index].SetDirectory(prefix, directory, limit);
}

void CMmf::QueryDirectoryString(int index, char16_t* buffer, uint32_t size) {
  if (!buffer || size == 0) return;
  const std::u16string name = IsDirectory(index) ? GetDirectories()[index].Directory() : u"";
  buffer[name.copy(buffer, size - 1)] = 0;
}

int CMmf::GetDirectoryMMFQuantity(std::u16string_view directory) {
  return NativePath(directory).empty() ? 0 : ListTemporaryFiles(FolderName(directory)).size();
}

void CMmf::DeleteMMFDirectory(std::u16string_view directory) {
  if (NativePath(directory).empty()) return;
  const std::string folder = FolderName(directory);
  for (const std::string& name : ListTemporaryFiles(folder)) DeleteUnheldFile(folder + name);
}

bool CMmf::MemAlloc(uint32_t size, CMmfHandle& handle, bool mapNow, uint8_t** view) {
  if (size == 0) return false;
  Directories& directories = GetDirectories();
  for (uint32_t index = 0; index < directories.size(); ++index) {
    handle = 0;
    if (!directories[index].Alloc(size, handle)) continue;
    handle |= index << 30;
    if (mapNow && view) *view = static_cast<uint8_t*>(Map(handle));
    return true;
  }
  return false;
}

void CMmf::MemFree(CMmfHandle& handle) {
  DirectoryOf(handle).Free(WithoutDirectory(handle));
  handle = 0;
}

void* CMmf::Map(CMmfHandle handle) {
  return DirectoryOf(handle).Map(WithoutDirectory(handle));
}

void CMmf::UnMap(CMmfHandle handle) {
  DirectoryOf(handle).UnMap(WithoutDirectory(handle));
}

int32_t CMmf::GetRefCount(CMmfHandle handle) {
  return DirectoryOf(handle).GetRefCount(WithoutDirectory(handle));
}

void* CMmf::MapWindow(CMmfHandle handle, uint32_t offset, uint32_t size) {
  return DirectoryOf(handle).MapWindow(WithoutDirectory(handle), offset, size);
}

void CMmf::UnMapWindow(CMmfHandle, void*, uint32_t) {}  // the file stays mapped as long as it has blocks

uint32_t CMmf::GetSize(CMmfHandle handle) {
  return DirectoryOf(handle).GetSize(WithoutDirectory(handle));
}

uint32_t CMmf::GetPageSize() {
  static const auto size = static_cast<uint32_t>(sysconf(_SC_PAGESIZE));
  return size;
}

uint32_t CMmf::GetBlockSize(uint32_t size) {
  const uint32_t page = GetPageSize();
  return page * ((page + size - 1) / page);
}

}  // namespace QV
