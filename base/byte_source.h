#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "base/progress.h"
#include "base/result.h"
#include "platform/file.h"

namespace QV {

// What a file has at an offset; bytes beyond its end count as 0.
template <typename T>
T ValueAt(std::span<const std::byte> data, uint64_t offset) {
  T value{};
  if (offset < data.size())
    std::memcpy(static_cast<void*>(&value), &data[offset],
                std::min<size_t>(sizeof value, data.size() - offset));
  return value;
}

// Where a stream reads its bytes from and writes them to.
class CIoBuffer {
 public:
  virtual ~CIoBuffer() = default;

  virtual bool IsBufferEnd() const = 0;
  virtual bool CheckFileExist(std::u16string_view name) const;

  // The folder in which files that the content refers to are looked for; empty when there is none.
  virtual Result GetSearchDirectory(std::u16string& directory) const;

  // Announces how many bytes will be written, in all and at most at a time.
  virtual Result SetOutputInfo(uint64_t size, uint64_t largestPiece);

  virtual uint64_t GetSize() const = 0;
  virtual uint64_t GetRemainingSize() const = 0;
  virtual Result ReadIn(void* buffer, uint64_t bufferSize, uint64_t length,
                        CProgress* progress = nullptr) = 0;
  virtual Result WriteOut(const void* buffer, uint64_t length, CProgress* progress = nullptr) = 0;
  virtual Result Skip(uint64_t length) = 0;

  // The bytes from the read position on that lie in memory already: use them in place, then Skip them. They
  // stay valid until the next call. An empty span says nothing about the end; ReadIn always works.
  virtual std::span<const std::byte> Peek() const { return {}; }

  // Whether those bytes stay valid as long as the caller keeps the block that the source was made for.
  virtual bool LendsMemory() const { return false; }

 protected:
  CIoBuffer() = default;
  CIoBuffer(const CIoBuffer&) = default;
  CIoBuffer& operator=(const CIoBuffer&) = default;
};

// Reads and writes a block of memory that belongs to the caller.
class CMemoryIo : public CIoBuffer {
 public:
  explicit CMemoryIo(std::span<const std::byte> content) : content(content) {}

  // Writes fill the block from its byte `written` on and count there.
  CMemoryIo(std::span<std::byte> block, uint64_t& written)
      : content(block), output(block.data()), written(&written) {}

  bool IsBufferEnd() const override { return position == content.size(); }
  uint64_t GetSize() const override { return content.size(); }
  uint64_t GetRemainingSize() const override { return content.size() - position; }
  Result ReadIn(void* buffer, uint64_t bufferSize, uint64_t length, CProgress* progress = nullptr) override;
  Result WriteOut(const void* buffer, uint64_t length, CProgress* progress = nullptr) override;
  Result Skip(uint64_t length) override;
  std::span<const std::byte> Peek() const override { return content.subspan(position); }
  bool LendsMemory() const override { return true; }

 private:
  std::span<const std::byte> content;
  std::byte* output = nullptr;
  uint64_t* written = nullptr;
  uint64_t position = 0;
};

// Reads or writes a file from its start to its end.
class CFileIo : public CIoBuffer {
 public:
  CFileIo() = default;
  ~CFileIo() override;
  CFileIo(const CFileIo&) = delete;
  CFileIo& operator=(const CFileIo&) = delete;

  Result OpenForReading(std::u16string_view path);

  // Creates the file or empties it: a FileReplacement keeps the old one until the new one is whole. Only
  // Close tells whether all that was written has arrived.
  Result OpenForWriting(std::u16string_view path);
  Result Close();

  bool IsBufferEnd() const override { return position == size; }
  Result GetSearchDirectory(std::u16string& directory) const override;
  uint64_t GetSize() const override { return size; }
  uint64_t GetRemainingSize() const override { return size - position; }
  Result ReadIn(void* buffer, uint64_t bufferSize, uint64_t length, CProgress* progress = nullptr) override;
  Result WriteOut(const void* buffer, uint64_t length, CProgress* progress = nullptr) override;
  Result Skip(uint64_t length) override;
  std::span<const std::byte> Peek() const override {
    return {buffer.get() + begin, writing ? 0 : end - begin};
  }

 private:
  Result Open(std::u16string_view path, File opened, bool forWriting);
  Result Flush();

  std::u16string path;
  File file;
  bool writing = false;
  bool failed = false;
  uint64_t size = 0;
  uint64_t position = 0;                // bytes read so far
  std::unique_ptr<std::byte[]> buffer;  // begin to end: read ahead, or not yet written
  size_t begin = 0;
  size_t end = 0;
};

}  // namespace QV
