#include "libs/blockstore/mmf_manager.h"

#include <unistd.h>

#include <algorithm>
#include <new>

#include "base/files.h"
#include "base/path.h"
#include "libs/blockstore/store_files.h"

namespace QV {
namespace {

constexpr size_t MOST_OBJECTS = 0x3FFF;  // a handle has 14 bits for the slot + 1

constexpr size_t SlotOf(uint32_t handle) {
  return (handle >> 16) - 1;
}
constexpr uint32_t BlockOf(uint32_t handle) {
  return (handle & 0xFFFF) - 1;
}
constexpr uint32_t MakeHandle(size_t slot, int block) {
  return static_cast<uint32_t>((slot + 1) << 16 | (block + 1));
}

constinit thread_local int underway = 0;  // operations of this thread

// A signal's handler can end the process in the middle of an operation, which then keeps its lock for good.
// What the same thread still has to do at the end doesn't wait for it.
class StoreLock : public std::unique_lock<std::mutex> {
 public:
  explicit StoreLock(std::mutex& mutex) : unique_lock(mutex, std::defer_lock) {
    if (underway++ == 0) lock();
    else static_cast<void>(try_lock());
  }
  ~StoreLock() {
    if (owns_lock()) unlock();
    --underway;
  }
};

}  // namespace

void CMmfManager::DeleteFiles() {
  const StoreLock lock(mutex);
  isClosed = true;
  if (hasHeader) {
    DeleteFileByPath(HeaderPath());
    rmdir(Folder().c_str());  // the last object would take it along, but there may be none
  }
  for (const auto& object : objects) {
    if (object) object->DeleteFile();
  }
  if (FileExists(HeaderPath())) return;  // another store may want the files that it names
  for (const std::string& name : ListTemporaryFiles(Folder())) {
    if (IsStoreFileName(name, NativePath(prefix))) DeleteUnheldFile(Folder() + name);
  }
}

bool CMmfManager::SetDirectory(std::u16string_view newPrefix, std::u16string_view newDirectory,
                               uint32_t newLimit) {
  const std::u16string temporary = RemoveTrailingPathSeparator(GetTemporaryPath());
  if (NativePath(newPrefix).empty() || NativePath(newDirectory).empty()) return false;
  if (RemoveTrailingPathSeparator(newDirectory) == temporary) return false;
  const StoreLock lock(mutex);
  prefix = newPrefix.substr(0, 3);
  directory = newDirectory;
  limit = newLimit;
  return true;
}

std::u16string CMmfManager::Directory() {
  const StoreLock lock(mutex);
  return directory;
}

std::string CMmfManager::Folder() const {
  std::string folder = NativePath(directory);
  return folder.ends_with('/') ? folder : folder + '/';
}

bool CMmfManager::Alloc(uint32_t size, uint32_t& handle) try {
  StoreLock lock(mutex);
  if (!lock) return false;
  while (firstWithRoom < objects.size() && (!objects[firstWithRoom] || objects[firstWithRoom]->Full())) {
    ++firstWithRoom;
  }
  for (size_t slot = firstWithRoom; slot < objects.size(); ++slot) {
    const int block = objects[slot] ? objects[slot]->Alloc(size) : -1;
    if (block < 0) continue;
    handle = MakeHandle(slot, block);
    return true;
  }
  if (Exceeds(size)) return false;

  // A large file takes time to make; one that others can use, too, is worth their wait.
  const std::string folder = Folder(), start = NativePath(prefix);
  const bool dedicated = size > CMmfObj::SHARED_SIZE;
  if (dedicated) lock.unlock();
  std::unique_ptr<CMmfObj> object = CMmfObj::Create(folder, start, size);
  const int block = object ? object->Alloc(size) : -1;
  if (dedicated) lock.lock();

  const size_t slot = std::find(objects.begin(), objects.end(), nullptr) - objects.begin();
  if (block < 0 || slot == MOST_OBJECTS || Exceeds(size)) return false;
  if (slot == objects.size()) objects.emplace_back();
  used += object->Size();
  objects[slot] = std::move(object);
  firstWithRoom = std::min(firstWithRoom, slot);
  handle = MakeHandle(slot, block);
  return true;
} catch (const std::bad_alloc&) {
  return false;
}

void CMmfManager::Free(uint32_t handle) {
  std::unique_ptr<CMmfObj> emptied;  // goes when others can work again
  const StoreLock lock(mutex);
  const size_t slot = SlotOf(handle);
  if (slot >= objects.size() || !objects[slot]) return;
  objects[slot]->Free(BlockOf(handle));
  firstWithRoom = std::min(firstWithRoom, slot);
  if (!objects[slot]->Empty()) return;
  used -= objects[slot]->Size();
  emptied = std::move(objects[slot]);
}

BlockRun* CMmfManager::Find(uint32_t handle) {
  const size_t slot = SlotOf(handle);
  return slot < objects.size() && objects[slot] ? objects[slot]->Find(BlockOf(handle)) : nullptr;
}

void* CMmfManager::Map(uint32_t handle) {
  const StoreLock lock(mutex);
  BlockRun* run = Find(handle);
  if (!run) return nullptr;
  ++run->mapCount;
  return run->data;
}

void CMmfManager::UnMap(uint32_t handle) {
  const StoreLock lock(mutex);
  BlockRun* run = Find(handle);
  if (run && run->mapCount > 0) --run->mapCount;
}

void* CMmfManager::MapWindow(uint32_t handle, uint32_t offset, uint32_t size) {
  const StoreLock lock(mutex);
  const BlockRun* run = Find(handle);
  return run && offset <= run->size && size <= run->size - offset ? run->data + offset : nullptr;
}

uint32_t CMmfManager::GetSize(uint32_t handle) {
  const StoreLock lock(mutex);
  const BlockRun* run = Find(handle);
  return run ? run->size : 0;
}

int32_t CMmfManager::GetRefCount(uint32_t handle) {
  const StoreLock lock(mutex);
  const BlockRun* run = Find(handle);
  return run ? run->mapCount : 0;
}

void CMmfManager::BeforeFork() {
  ++underway;
  mutex.lock();
}

void CMmfManager::AfterFork(bool isChild) {
  for (const auto& object : objects) {
    if (object && isChild) object->LeaveToParent();
  }
  mutex.unlock();
  --underway;
}

std::u16string CMmfManager::HeaderPath() const {
  return directory + prefix + u".mmfheader";
}

Result CMmfManager::SaveHeaderFile() {
  const StoreLock lock(mutex);
  CFileIo io;
  if (const Result result = io.OpenForWriting(HeaderPath()); result.Failed()) return result;
  hasHeader = true;
  CValueStream stream(io);
  Result result = stream.Write(static_cast<uint32_t>(objects.size()));
  for (size_t slot = 0; slot < objects.size() && result.Ok(); ++slot) {
    result = CMmfObj::Save(objects[slot].get(), stream);
  }
  const Result closed = io.Close();
  return result.Failed() ? result : closed;
}

Result CMmfManager::LoadHeaderFile() {
  const StoreLock lock(mutex);
  if (!objects.empty()) return QV_E_NOTSUPPORTED;
  CFileIo io;
  if (const Result result = io.OpenForReading(HeaderPath()); result.Failed()) return result;
  CValueStream stream(io);
  const Result result = LoadObjects(stream);
  for (const auto& object : objects) {
    if (object && result.Failed()) object->KeepFile();  // it may still serve another store
    if (object && result.Ok()) used += object->Size();
  }
  if (result.Failed()) objects.clear();
  hasHeader = result.Ok();
  return result;
}

Result CMmfManager::LoadObjects(CValueStream& stream) try {
  uint32_t count = 0;
  if (const Result result = stream.Read(count); result.Failed()) return result;
  if (count > MOST_OBJECTS) return QV_E_BADFORMAT;
  for (uint32_t slot = 0; slot < count; ++slot) {
    const Result result = CMmfObj::Load(stream, Folder(), NativePath(prefix), objects.emplace_back());
    if (result.Failed()) return result;
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

}  // namespace QV
