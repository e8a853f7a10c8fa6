#include "base/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <filesystem>
#include <memory>

#include "base/path.h"
#include "platform/code_page.h"

namespace QV {
namespace {

namespace fs = std::filesystem;

}  // namespace

std::string NativePath(std::u16string_view path) {
  if (path.find(u'\0') != path.npos) return {};
  std::string result = WideToUtf8(path);
  std::ranges::replace(result, '\\', '/');
  return result;
}

// The folder or file that a walk along a path has come to.
class FileFinder::Place {
 public:
  Place() = default;
  Place(const Place&) = delete;
  ~Place() { MoveTo(AT_FDCWD); }

  bool Enter(const std::string& name) {
    const int next = openat(descriptor, name.empty() ? "." : name.c_str(), O_PATH | O_CLOEXEC);
    if (next >= 0) MoveTo(next);
    return next >= 0;
  }

  Folder Identity() const {
    struct stat status {};
    fstatat(descriptor, ".", &status, 0);
    return {status.st_dev, status.st_ino};
  }

  Listing List() const {
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(fdopendir(openat(descriptor, ".", O_RDONLY | O_CLOEXEC)),
                                                     closedir);
    Listing listing;
    while (const dirent* entry = folder ? readdir(folder.get()) : nullptr)
      listing.emplace_back(entry->d_name, Utf8ToWide(entry->d_name));
    return listing;
  }

 private:
  void MoveTo(int next) {
    if (descriptor != AT_FDCWD) close(descriptor);
    descriptor = next;
  }

  int descriptor = AT_FDCWD;
};

// Goes along the path name by name, so that no step goes over the ones before it again.
std::string FileFinder::Find(std::u16string_view path) {
  const std::string exact = NativePath(path);
  std::error_code error;
  if (exact.empty() || fs::exists(exact, error)) return exact;
  if (exact.size() >= PATH_MAX) return {};
  Place place;
  fs::path found;
  for (const fs::path& part : fs::path(exact)) {
    std::string name = part.native();
    if (!place.Enter(name) && !place.Enter(name = Respell(name, place))) return {};
    found /= name;
  }
  return found.native();
}

// The first entry of the place that has this name in any letter case; else the name itself.
std::string FileFinder::Respell(const std::string& name, const Place& place) {
  const auto [listing, isNew] = listings.try_emplace(place.Identity());
  if (isNew) listing->second = place.List();
  const std::u16string wanted = Utf8ToWide(name);
  for (const auto& [entry, wide] : listing->second) {
    if (EqualIgnoringCase(wide, wanted)) return entry;
  }
  return name;
}

std::string FindNativePath(std::u16string_view path) {
  const std::string found = FileFinder().Find(path);
  return found.empty() ? NativePath(path) : found;
}

std::u16string GetFolderOfFile(std::u16string_view path) {
  if (path.empty()) return {};
  const size_t name = path.size() - GetPathFileName(path).size();
  std::error_code error;
  if (fs::is_directory(NativePath(path), error) && name < path.size()) return std::u16string(path);
  if (name == 0) return Utf8ToWide(fs::current_path(error).native());
  return std::u16string(path.substr(0, std::max<size_t>(name - 1, 1)));
}

bool FileExists(std::u16string_view path) {
  return !FileFinder().Find(path).empty();
}

int64_t GetFileSizeByPath(std::u16string_view path) {
  const File file = File::OpenForReading(FindNativePath(path));
  return file ? static_cast<int64_t>(file.Size()) : -1;
}

FileStamp GetFileStamp(std::u16string_view path) {
  struct stat status;
  if (stat(FindNativePath(path).c_str(), &status) != 0) return {};
  return {status.st_size, status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec};
}

Result ReadWholeFile(std::u16string_view path, std::vector<std::byte>& bytes) {
  const std::string name = FileFinder().Find(path);
  if (name.empty()) return QV_E_FILENOTFOUND;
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

FileReplacement::FileReplacement(std::u16string_view path) {
  constexpr int MOST_LINKS = 40;  // as the system has it
  fs::path target = NativePath(path);
  struct stat old;
  const bool isThere = stat(target.c_str(), &old) == 0;
  if (!isThere && errno != ENOENT) return;  // links in a circle, or that the system refuses to follow
  std::error_code error;
  for (int links = 0; links < MOST_LINKS && fs::is_symlink(target, error); ++links)
    target = isThere ? fs::canonical(target, error) : target.parent_path() / fs::read_symlink(target, error);
  name = target.filename();
  if (name.empty()) return;
  // From here on no link counts: else the owner of one file could be given another one.
  folder = open((target.parent_path() / ".").c_str(), O_PATH | O_CLOEXEC);
  const bool exists = fstatat(folder, name.c_str(), &old, AT_SYMLINK_NOFOLLOW) == 0;
  if (exists && (!S_ISREG(old.st_mode) || faccessat(folder, name.c_str(), W_OK, 0) != 0)) return;
  file = File::CreateNumbered(folder, ".qv", ".tmp", exists ? 0600 : 0666, temporary);
  if (file && exists) file.SetOwnerAndMode(old.st_uid, old.st_gid, old.st_mode & 0777);
}

FileReplacement::~FileReplacement() {
  Discard();
  close(folder);
}

// In this order: the name of a file that nobody holds may go to another one.
void FileReplacement::Discard() {
  if (file) unlinkat(folder, temporary.c_str(), 0);
  file.Close();
}

void FileReplacement::Write(std::span<const std::byte> bytes) {
  if (file && !file.WriteOut(bytes.data(), bytes.size())) Discard();
}

Result FileReplacement::Commit() {
  if (!file || !file.Sync() || renameat(folder, temporary.c_str(), folder, name.c_str()) != 0) {
    Discard();
    return QV_E_FILEIO;
  }
  file.Close();
  File::SyncFolder(folder);
  return QV_S_OK;
}

}  // namespace QV
