#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>

namespace QV {

// An open file of the system, closed with its owner.
class File {
 public:
  static File OpenForReading(const std::string& path);  // regular files only
  static File OpenForWriting(const std::string& path);  // created or emptied
  static File OpenForUpdate(const std::string& path);   // regular files only, and no links

  // A new file that nobody else has: `start`, eight hexadecimal digits, `end`. The path tells which it
  // became.
  static File CreateUnique(const std::string& start, const char* end, unsigned mode, std::string& path);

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

  // Sets the size. New bytes are 0 and take no disk space until they are written or reserved.
  bool Resize(uint64_t size);

  // Takes the disk space of these bytes now, so that writing them through a mapping can't fail.
  bool Reserve(uint64_t offset, uint64_t length);

  // Advisory locks, which end with the file object. The shared one waits for an exclusive one to end. Where
  // the file system has no locks, nobody gets an exclusive one.
  void LockShared();
  bool TryLockExclusive();

  // False once the file was deleted under us.
  bool HasName() const;
  bool Close();

 private:
  explicit File(int descriptor) : descriptor(descriptor) {}
  static File OpenRegular(const std::string& path, int flags);

  int descriptor = -1;
};

}  // namespace QV
