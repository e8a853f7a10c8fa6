#include "platform/file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <random>

namespace QV {

File File::OpenRegular(const std::string& path, int flags) {
  File file(open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK));  // a pipe must not hold us up
  struct stat status;
  if (file && (fstat(file.descriptor, &status) != 0 || !S_ISREG(status.st_mode))) return {};
  return file;
}

File File::OpenForReading(const std::string& path) {
  return OpenRegular(path, O_RDONLY);
}

File File::OpenForUpdate(const std::string& path) {
  return OpenRegular(path, O_RDWR | O_NOFOLLOW);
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
    char digits[9];
    snprintf(digits, sizeof digits, "%08X", random());
    path = start + digits + end;
    File file(open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode));
    if (file || errno != EEXIST) return file;
  }
  return {};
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
  size_t done = 0;
  while (done < length) {
    const ssize_t count = write(descriptor, static_cast<const char*>(buffer) + done, length - done);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    done += count;
  }
  return true;
}

bool File::Skip(uint64_t length) {
  return lseek(descriptor, length, SEEK_CUR) >= 0;
}

bool File::Resize(uint64_t size) {
  return ftruncate(descriptor, size) == 0;
}

bool File::Reserve(uint64_t offset, uint64_t length) {
  int error;
  while ((error = posix_fallocate(descriptor, offset, length)) == EINTR) {
  }
  return error == 0;
}

void File::LockShared() {
  while (flock(descriptor, LOCK_SH) != 0 && errno == EINTR) {
  }
}

bool File::TryLockExclusive() {
  return flock(descriptor, LOCK_EX | LOCK_NB) == 0;
}

bool File::HasName() const {
  struct stat status;
  return fstat(descriptor, &status) == 0 && status.st_nlink > 0;
}

bool File::Close() {
  return descriptor < 0 || close(std::exchange(descriptor, -1)) == 0;
}

}  // namespace QV
