#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace QV {

// Engine paths are wide, with backslash or slash, and come from a system whose file names ignore case.

// The path as the system spells it, for files that are made or changed.
std::string NativePath(std::u16string_view path);

// The same for a file that is looked up: when nothing has exactly this name, the path of what has it in other
// letter case. A path that leads nowhere comes back as NativePath gives it.
std::string FindNativePath(std::u16string_view path);

// Whether a file or a directory stands at the path.
bool FileExists(std::u16string_view path);

// -1 when there is no file that can be read.
int64_t GetFileSizeByPath(std::u16string_view path);

Result ReadWholeFile(std::u16string_view path, std::vector<std::byte>& bytes);
Result WriteWholeFile(std::u16string_view path, std::span<const std::byte> bytes);
void DeleteFileByPath(std::u16string_view path);

// The system's folder for temporary files, with a slash at its end.
std::u16string GetTemporaryPath();

// Writes a new version of a file: write it at Path(), beside the old one, then Commit() puts it in its place
// in one step. Without a Commit that succeeds, the old file stays as it was and the new one is deleted.
class FileReplacement {
 public:
  explicit FileReplacement(std::u16string_view target);
  ~FileReplacement();
  FileReplacement(const FileReplacement&) = delete;
  FileReplacement& operator=(const FileReplacement&) = delete;

  // Empty when no file can be made there.
  std::u16string Path() const;
  Result Commit();

 private:
  std::string target;
  std::string temporary;
};

}  // namespace QV
