#include "platform/file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <random>

namespace QV {
namespace {

constexpr size_t UNIQUE_DIGITS = 8;

std::string UniqueName(const std::string& start, unsigned number, const char* end) {
  char digits[UNIQUE_DIGITS + 1];
  snprintf(digits, sizeof digits, "%08X", number);
  return start + digits + end;
}

bool MayGrowTo(uint64_t size) {
  rlimit limit;
  return getrlimit(RLIMIT_FSIZE, &limit) != 0 || size <= limit.rlim_cur;
}

// Bytes that lie in a mapped file would otherwise be fetched fault by fault, in the middle of the write.
void Prefault(const char* bytes, size_t length) {
  const size_t offset = reinterpret_cast<uintptr_t>(bytes) % static_cast<size_t>(sysconf(_SC_PAGESIZE));
  madvise(const_cast<char*>(bytes - offset), length + offset, MADV_POPULATE_READ);
}

// False when the file was deleted before it was locked.
bool Lock(int descriptor, int kind) {
  while (flock(descriptor, kind) != 0 && errno == EINTR) {
  }
  struct stat status;
  return fstat(descriptor, &status) == 0 && status.st_nlink > 0;
}

}  // namespace

File File::OpenRegular(const std::string& path, int flags, int folder) {
  struct stat status;  // opening a device acts on it
  if (fstatat(folder, path.c_str(), &status, 0) != 0 || !S_ISREG(status.st_mode)) return {};
  File file(openat(folder, path.c_str(), flags | O_CLOEXEC | O_NONBLOCK));  // it may have become a pipe since
  if (file && (fstat(file.descriptor, &status) != 0 || !S_ISREG(status.st_mode))) return {};
  return file;
}

File File::OpenForReading(const std::string& path) {
  return OpenRegular(path, O_RDONLY);
}

File File::OpenForUpdate(const std::string& path, int folder) {
  return OpenRegular(path, O_RDWR | O_NOFOLLOW, folder);
}

// Emptying a file that is empty already would make its closing wait for the disk.
File File::OpenForWriting(const std::string& path) {
  File file(open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666));
  if (file && file.Size() > 0 && !file.Resize(0)) return {};
  return file;
}

File File::CreateUnique(const std::string& start, const char* end, unsigned mode, std::string& path) {
  std::random_device random;
  for (int attempt = 0; attempt < 100; ++attempt) {
    path = UniqueName(start, random(), end);
    File file(open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode));
    if (file || errno != EEXIST) return file;
  }
  return {};
}

bool File::IsUniqueName(std::string_view name, std::string_view start, std::string_view end) {
  if (name.size() != start.size() + UNIQUE_DIGITS + end.size()) return false;
  if (!name.starts_with(start) || !name.ends_with(end)) return false;
  return name.substr(start.size(), UNIQUE_DIGITS).find_first_not_of("0123456789ABCDEF") == name.npos;
}

File File::CreateNumbered(int folder, const std::string& start, const char* end, unsigned mode,
                          std::string& path) {
  constexpr unsigned USUAL_NUMBERS = 16;  // more files than are under way at once
  File created;
  for (unsigned number = 0; !created || number < USUAL_NUMBERS; ++number) {
    const std::string name = UniqueName(start, number, end);
    DeleteUnheld(name, folder);
    if (created) continue;
    File file(openat(folder, name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode));
    if (!file && errno != EEXIST) return {};
    // Another process may have taken it for an abandoned one. The lock is exclusive: on a Windows share, a
    // shared one would keep the owner from writing, too.
    if (!file || !Lock(file.descriptor, LOCK_EX)) continue;
    created = std::move(file);
    path = name;
  }
  return created;
}

// Where the file system has no locks, every file counts as held.
bool File::DeleteUnheld(const std::string& path, int folder) {
  const File file = OpenForUpdate(path, folder);
  if (!file || flock(file.descriptor, LOCK_EX | LOCK_NB) != 0) return false;
  struct stat locked, present;  // the name may have gone to another file meanwhile
  return fstat(file.descriptor, &locked) == 0 &&
         fstatat(folder, path.c_str(), &present, AT_SYMLINK_NOFOLLOW) == 0 &&
         locked.st_ino == present.st_ino && unlinkat(folder, path.c_str(), 0) == 0;
}

void File::SyncFolder(int folder) {
  File(openat(folder, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC)).Sync();
}

uint64_t File::Size() const {
  struct stat status;
  return fstat(descriptor, &status) == 0 ? status.st_size : 0;
}

size_t File::Read(void* buffer, size_t length) {
  size_t done = 0;
  while (done < length) {
    const ssize_t count = read(descriptor, static_cast<char*>(buffer) + done, length - done);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) break;
    done += count;
  }
  return done;
}

bool File::Write(const void* buffer, size_t length) {
  if (const off_t position = lseek(descriptor, 0, SEEK_CUR); position >= 0 && !MayGrowTo(position + length))
    return false;
  size_t done = 0;
  while (done < length) {
    const ssize_t count = write(descriptor, static_cast<const char*>(buffer) + done, length - done);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    done += count;
  }
  return true;
}

bool File::WriteOut(const void* buffer, size_t length) {
  constexpr size_t PIECE = 4 << 20;
  if (length < PIECE) return Write(buffer, length);
  for (size_t done = 0; done < length; done += PIECE) {
    const char* piece = static_cast<const char*>(buffer) + done;
    const size_t count = std::min(PIECE, length - done);
    Prefault(piece, count);
    if (!Write(piece, count)) return false;
    const off_t end = lseek(descriptor, 0, SEEK_CUR) / PIECE * PIECE;  // the rest will be written to again
    if (end > 0) sync_file_range(descriptor, end - PIECE, PIECE, SYNC_FILE_RANGE_WRITE);
  }
  return true;
}

bool File::Sync() {
  return fsync(descriptor) == 0 || errno == EINVAL;  // some file systems have no way to
}

// In an order that lets nobody in meanwhile, and the owner last: the mode of another's file can't be set.
bool File::SetOwnerAndMode(unsigned user, unsigned group, unsigned mode) {
  if (fchown(descriptor, -1, group) != 0) mode &= 0707 | (mode & 0007) << 3;
  return fchmod(descriptor, mode) == 0 && fchown(descriptor, user, -1) == 0;
}

bool File::Skip(uint64_t length) {
  return lseek(descriptor, length, SEEK_CUR) >= 0;
}

bool File::Resize(uint64_t size) {
  return MayGrowTo(size) && ftruncate(descriptor, size) == 0;
}

bool File::Reserve(uint64_t offset, uint64_t length) {
  if (!MayGrowTo(offset + length)) return false;
  int error;
  while ((error = posix_fallocate(descriptor, offset, length)) == EINTR) {
  }
  return error == 0;
}

bool File::Hold() {
  return Lock(descriptor, LOCK_SH);
}

bool File::Close() {
  return descriptor < 0 || close(std::exchange(descriptor, -1)) == 0;
}

}  // namespace QV
