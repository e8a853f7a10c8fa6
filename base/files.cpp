#include "base/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <filesystem>
#include <map>
#include <memory>

#include "platform/code_page.h"

namespace QV {
namespace {

namespace fs = std::filesystem;

// Follows a path name by name, in any letter case. No step goes over the ones before it again, and no folder
// is read twice, however often the path comes back to it.
class PathFollower {
 public:
  PathFollower() = default;
  PathFollower(const PathFollower&) = delete;
  ~PathFollower() { MoveTo(AT_FDCWD); }

  // False where there is no such entry; else the name is now spelled as the entry is.
  bool Follow(std::string& name) {
    if (Enter(name)) return true;
    const std::u16string wanted = Utf8ToWide(name);
    for (const auto& [entry, wide] : List()) {
      if (EqualIgnoringCase(wide, wanted)) return Enter(name = entry);
    }
    return false;
  }

 private:
  using Listing = std::vector<std::pair<std::string, std::u16string>>;

  bool Enter(const std::string& name) {
    const int next = openat(place, name.empty() ? "." : name.c_str(), O_PATH | O_CLOEXEC);
    if (next >= 0) MoveTo(next);
    return next >= 0;
  }
  void MoveTo(int next) {
    if (place != AT_FDCWD) close(place);
    place = next;
  }

  const Listing& List() {
    struct stat status {};
    fstatat(place, ".", &status, 0);
    Listing& listing = listings[{status.st_dev, status.st_ino}];
    if (!listing.empty()) return listing;
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(fdopendir(openat(place, ".", O_RDONLY | O_CLOEXEC)),
                                                     closedir);
    while (const dirent* entry = folder ? readdir(folder.get()) : nullptr)
      listing.emplace_back(entry->d_name, Utf8ToWide(entry->d_name));
    return listing;
  }

  int place = AT_FDCWD;
  std::map<std::pair<dev_t, ino_t>, Listing> listings;
};

}  // namespace

std::string NativePath(std::u16string_view path) {
  if (path.find(u'\0') != path.npos) return {};
  std::string result = WideToUtf8(path);
  std::ranges::replace(result, '\\', '/');
  return result;
}

std::string FindNativePath(std::u16string_view path) {
  std::string exact = NativePath(path);
  std::error_code error;
  if (exact.empty() || fs::exists(exact, error)) return exact;
  if (exact.size() >= PATH_MAX) return exact;
  PathFollower follower;
  fs::path found;
  for (std::string name : fs::path(exact)) {
    if (!follower.Follow(name)) return exact;
    found /= name;
  }
  return found.native();
}

bool FileExists(std::u16string_view path) {
  std::error_code error;
  return fs::exists(FindNativePath(path), error);
}

int64_t GetFileSizeByPath(std::u16string_view path) {
  const File file = File::OpenForReading(FindNativePath(path));
  return file ? static_cast<int64_t>(file.Size()) : -1;
}

Result ReadWholeFile(std::u16string_view path, std::vector<std::byte>& bytes) {
  const std::string name = FindNativePath(path);
  std::error_code error;
  if (!fs::exists(name, error)) return QV_E_FILENOTFOUND;
  File file = File::OpenForReading(name);
  if (!file) return QV_E_FILEIO;
  try {
    bytes.resize(file.Size());
  } catch (const std::exception&) {
    return QV_E_OUTOFMEMORY;
  }
  if (file.Read(bytes.data(), bytes.size()) == bytes.size()) return QV_S_OK;
  bytes.clear();
  return QV_E_FILEIO;
}

Result WriteWholeFile(std::u16string_view path, std::span<const std::byte> bytes) {
  File file = File::OpenForWriting(NativePath(path));
  const bool written = file && file.Write(bytes.data(), bytes.size());
  return file.Close() && written ? QV_S_OK : QV_E_FILEIO;
}

void DeleteFileByPath(std::u16string_view path) {
  unlink(NativePath(path).c_str());
}

std::u16string GetTemporaryPath() {
  std::error_code error;
  const fs::path path = fs::temp_directory_path(error);
  return Utf8ToWide(error ? "/tmp/" : (path / "").native());
}

FileReplacement::FileReplacement(std::u16string_view path) : target(NativePath(path)) {
  std::error_code error;
  if (fs::is_symlink(target, error)) target = fs::weakly_canonical(target, error).native();
  struct stat old;
  const bool exists = stat(target.c_str(), &old) == 0;
  if (exists && (!S_ISREG(old.st_mode) || access(target.c_str(), W_OK) != 0)) return;
  if (target.empty()) return;
  folder = target.substr(0, target.rfind('/') + 1) + "./";
  file = File::CreateNumbered(folder + ".qv", ".tmp", exists ? 0600 : 0666, temporary);
  if (file && exists) file.SetMode(old.st_mode & 0777);
}

FileReplacement::~FileReplacement() {
  if (!temporary.empty()) unlink(temporary.c_str());
}

void FileReplacement::Write(std::span<const std::byte> bytes) {
  if (file && !file.WriteOut(bytes.data(), bytes.size())) file.Close();
}

Result FileReplacement::Commit() {
  const bool replaced = file && file.Sync() && rename(temporary.c_str(), target.c_str()) == 0;
  file.Close();
  if (!replaced) return QV_E_FILEIO;
  temporary.clear();
  File::SyncFolder(folder);
  return QV_S_OK;
}

}  // namespace QV
