#include "base/byte_source.h"

#include <algorithm>

#include "base/files.h"
#include "base/path.h"

namespace QV {
namespace {

constexpr size_t BUFFER_SIZE = 64 * 1024;

}  // namespace

bool CIoBuffer::CheckFileExist(std::u16string_view name) const {
  return FileExists(RemoveTrailingPathSeparator(name));
}

Result CIoBuffer::GetSearchDirectory(std::u16string& directory) const {
  directory.clear();
  return QV_S_OK;
}

Result CIoBuffer::SetOutputInfo(uint64_t, uint64_t) {
  return QV_S_OK;
}

Result CMemoryIo::ReadIn(void* buffer, uint64_t bufferSize, uint64_t length, CProgress*) {
  if (!buffer || bufferSize < length) return QV_E_INVALIDARG;
  if (length > GetRemainingSize()) return QV_E_OUTOFRANGE;
  std::copy_n(content.data() + position, length, static_cast<std::byte*>(buffer));
  position += length;
  return QV_S_OK;
}

Result CMemoryIo::WriteOut(const void* buffer, uint64_t length, CProgress*) {
  if (!buffer) return QV_E_INVALIDARG;
  if (!output) return QV_E_NOTSUPPORTED;
  if (*written > content.size() || length > content.size() - *written) return QV_E_OUTOFRANGE;
  std::copy_n(static_cast<const std::byte*>(buffer), length, output + *written);
  *written += length;
  return QV_S_OK;
}

Result CMemoryIo::Skip(uint64_t length) {
  if (length > GetRemainingSize()) return QV_E_OUTOFRANGE;
  position += length;
  return QV_S_OK;
}

CFileIo::~CFileIo() {
  (void)Close();
}

Result CFileIo::OpenForReading(std::u16string_view name) {
  const std::string found = FileFinder().Find(name);
  return found.empty() ? QV_E_FILENOTFOUND : Open(name, File::OpenForReading(found), false);
}

Result CFileIo::OpenForWriting(std::u16string_view name) {
  return Open(name, File::OpenForWriting(NativePath(name)), true);
}

Result CFileIo::Open(std::u16string_view name, File opened, bool forWriting) {
  if (const Result closed = Close(); closed.Failed()) return closed;
  path = name;
  if (!opened) return QV_E_FILEIO;
  file = std::move(opened);
  writing = forWriting;
  size = writing ? 0 : file.Size();
  if (!buffer) buffer = std::make_unique_for_overwrite<std::byte[]>(BUFFER_SIZE);
  return QV_S_OK;
}

Result CFileIo::Close() {
  Result result = writing ? Flush() : QV_S_OK;
  if (!file.Close()) result = QV_E_STREAM;
  writing = failed = false;
  size = position = begin = end = 0;
  return result;
}

Result CFileIo::GetSearchDirectory(std::u16string& directory) const {
  directory = GetFolderOfFile(path);
  return QV_S_OK;
}

Result CFileIo::ReadIn(void* destination, uint64_t bufferSize, uint64_t length, CProgress*) {
  if (!destination || bufferSize < length) return QV_E_INVALIDARG;
  if (writing || length > GetRemainingSize()) return QV_E_STREAM;
  auto* to = static_cast<std::byte*>(destination);
  const size_t buffered = std::min<uint64_t>(length, end - begin);
  const size_t rest = length - buffered;
  std::copy_n(buffer.get() + begin, buffered, to);
  begin += buffered;
  if (rest >= BUFFER_SIZE) {
    if (file.Read(to + buffered, rest) < rest) return QV_E_STREAM;
  } else if (rest > 0) {
    end = file.Read(buffer.get(), BUFFER_SIZE);
    begin = std::min(rest, end);
    if (end < rest) return QV_E_STREAM;
    std::copy_n(buffer.get(), rest, to + buffered);
  }
  position += length;
  return QV_S_OK;
}

Result CFileIo::Skip(uint64_t length) {
  if (writing || length > GetRemainingSize()) return QV_E_STREAM;
  const size_t buffered = std::min<uint64_t>(length, end - begin);
  begin += buffered;
  position += length;
  return length == buffered || file.Skip(length - buffered) ? QV_S_OK : QV_E_STREAM;
}

Result CFileIo::WriteOut(const void* source, uint64_t length, CProgress*) {
  if (!source) return QV_E_INVALIDARG;
  if (!writing) return QV_E_STREAM;
  if (length > BUFFER_SIZE - end) {
    if (const Result flushed = Flush(); flushed.Failed()) return flushed;
  }
  if (length > BUFFER_SIZE) {
    failed = failed || !file.Write(source, length);
    return failed ? QV_E_STREAM : QV_S_OK;
  }
  std::copy_n(static_cast<const std::byte*>(source), length, buffer.get() + end);
  end += length;
  return QV_S_OK;
}

// A file that has lost bytes stays failed until it's closed.
Result CFileIo::Flush() {
  failed = failed || !file.Write(buffer.get(), end);
  end = 0;
  return failed ? QV_E_STREAM : QV_S_OK;
}

}  // namespace QV
