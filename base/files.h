#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/result.h"
#include "platform/file.h"

namespace QV {

// Engine paths are wide, with backslash or slash, and come from a system whose file names ignore case.

// The path as the system spells it, for files that are made or changed. A path with a NUL in it names no
// file: it comes back empty.
std::string NativePath(std::u16string_view path);

// The same for a file that is looked up: when nothing has exactly this name, the path of what has it in other
// letter case. A path that leads nowhere comes back as NativePath gives it.
std::string FindNativePath(std::u16string_view path);

// The same for many files: no folder is read twice. What comes into a folder meanwhile is found by its exact
// name only, so a finder is for one piece of work.
class FileFinder {
 public:
  std::string Find(std::u16string_view path);  // empty when it leads nowhere

 private:
  class Place;

  std::string Respell(const std::string& name, const Place& place);

  using Folder = std::pair<uint64_t, uint64_t>;  // device and node
  using Listing = std::vector<std::pair<std::string, std::u16string>>;
  std::map<Folder, Listing> listings;
};

// The folder that a file lies in, whatever its name. A name alone is a file in the current folder. A folder
// is its own.
std::u16string GetFolderOfFile(std::u16string_view path);

// Whether a file or a directory stands at the path.
bool FileExists(std::u16string_view path);

// -1 when there is no file that can be read.
int64_t GetFileSizeByPath(std::u16string_view path);

// Tells the versions of a file apart: every change to the file changes it.
struct FileStamp {
  int64_t size = -1;     // -1 when there is no file
  int64_t changed = -1;  // in nanoseconds

  friend bool operator==(const FileStamp&, const FileStamp&) = default;
};
FileStamp GetFileStamp(std::u16string_view path);

Result ReadWholeFile(std::u16string_view path, std::vector<std::byte>& bytes);
Result WriteWholeFile(std::u16string_view path, std::span<const std::byte> bytes);
void DeleteFileByPath(std::u16string_view path);

// The system's folder for temporary files, with a slash at its end.
std::u16string GetTemporaryPath();

// Writes a new version of a file beside the old one. Commit puts it on the disk, then in one step in the old
// one's place, with its mode and, where the process may set them, its owner and group. Without a Commit that
// succeeds, the old file stays as it was and the new one is deleted. Links are followed, also to a file that
// isn't there yet. What processes that were killed half-way left in the folder goes first.
class FileReplacement {
 public:
  explicit FileReplacement(std::u16string_view target);
  ~FileReplacement();
  FileReplacement(const FileReplacement&) = delete;
  FileReplacement& operator=(const FileReplacement&) = delete;

  void Write(std::span<const std::byte> bytes);  // Commit tells whether they arrived
  Result Commit();

 private:
  void Discard();

  int folder = -1;              // open, so that it stays the same one, whatever becomes of its path
  std::string name, temporary;  // in it
  File file;                    // closed after a failure
};

}  // namespace QV
