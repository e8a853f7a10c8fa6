#pragma once

#include <fcntl.h>

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

namespace QV {

// An open file of the system, closed with its owner. Growing beyond the process's limit for files fails,
// where the system would end the process.
class File {
 public:
  static File OpenForReading(const std::string& path);                        // regular files only
  static File OpenForUpdate(const std::string& path, int folder = AT_FDCWD);  // the same, and no links
  static File OpenForWriting(const std::string& path);                        // created or emptied

  // A new file that nobody else has: `start`, eight hexadecimal digits, `end`. The path tells which it
  // became.
  static File CreateUnique(const std::string& start, const char* end, unsigned mode, std::string& path);
  static bool IsUniqueName(std::string_view name, std::string_view start, std::string_view end);

  // Such a file in an open folder, with the lowest number that is free, held already. What processes left
  // under these names when they died goes first; it takes no search to find.
  static File CreateNumbered(int folder, const std::string& start, const char* end, unsigned mode,
                             std::string& path);

  // Deletes a file that nobody holds: one that a process left when it died.
  static bool DeleteUnheld(const std::string& path, int folder = AT_FDCWD);

  // Waits until the names in a folder are on the disk, where the system can tell.
  static void SyncFolder(int folder);

  File() = default;
  ~File() { Close(); }
  File(File&& other) noexcept : descriptor(std::exchange(other.descriptor, -1)) {}
  File& operator=(File&& other) noexcept {
    std::swap(descriptor, other.descriptor);
    return *this;
  }

  explicit operator bool() const { return descriptor >= 0; }
  int Descriptor() const { return descriptor; }
  uint64_t Size() const;

  // The number of bytes read: less than length only at the end of the file or when it can't be read.
  size_t Read(void* buffer, size_t length);
  bool Write(const void* buffer, size_t length);
  bool Skip(uint64_t length);

  // Sync waits until all that was written is on the disk. WriteOut lets the disk start on it meanwhile.
  bool WriteOut(const void* buffer, size_t length);
  bool Sync();

  // As far as the process may: only an administrator can give a file away. A group that isn't the one asked
  // for gets no more rights than everybody.
  bool SetOwnerAndMode(unsigned user, unsigned group, unsigned mode);

  // Sets the size. New bytes are 0 and take no disk space until they are written or reserved.
  bool Resize(uint64_t size);

  // Takes the disk space of these bytes now, so that writing them through a mapping can't fail.
  bool Reserve(uint64_t offset, uint64_t length);

  // Keeps DeleteUnheld away while the file is open. False when it was deleted before that.
  bool Hold();
  bool Close();

 private:
  explicit File(int descriptor) : descriptor(descriptor) {}
  static File OpenRegular(const std::string& path, int flags, int folder = AT_FDCWD);

  int descriptor = -1;
};

}  // namespace QV
