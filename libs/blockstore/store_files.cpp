#include "libs/blockstore/store_files.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

namespace QV {
namespace {

constexpr std::string_view EXTENSION = ".tmp";

// A folder inside one that everybody may write to, such as the system's temporary folder, is open in the same
// way: the users of a machine share it.
bool MakeFolder(const std::string& folder) {
  if (mkdir(folder.c_str(), 0777) != 0) return errno == EEXIST;
  struct stat above;
  const bool shared = stat((folder + "/..").c_str(), &above) == 0 && (above.st_mode & S_ISVTX);
  if (shared) chmod(folder.c_str(), above.st_mode & 01777);
  return true;
}

void DeleteEmptyFolderOf(const std::string& path) {
  rmdir(path.substr(0, path.rfind('/')).c_str());
}

}  // namespace

File CreateStoreFile(const std::string& folder, const std::string& prefix, std::string& path) {
  // Another process may remove the empty folder, or take the new file for a dead one, before we hold it.
  for (int attempt = 0; attempt < 100 && MakeFolder(folder); ++attempt) {
    File file = File::CreateUnique(folder + prefix, EXTENSION.data(), 0600, path);
    if (file ? file.Hold() : errno != ENOENT) return file;
  }
  return {};
}

File OpenStoreFile(const std::string& path) {
  File file = File::OpenForUpdate(path);
  return file && file.Hold() ? std::move(file) : File();
}

bool IsStoreFileName(std::string_view name, std::string_view prefix) {
  return File::IsUniqueName(name, prefix, EXTENSION);
}

std::vector<std::string> ListTemporaryFiles(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code error;
  std::filesystem::directory_iterator entry(folder, error);
  for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
    std::string name = entry->path().filename();
    if (name.ends_with(EXTENSION)) names.push_back(std::move(name));
  }
  return names;
}

void DeleteStoreFile(const std::string& path) {
  unlink(path.c_str());
  DeleteEmptyFolderOf(path);
}

void DeleteUnheldFile(const std::string& path) {
  if (File::DeleteUnheld(path)) DeleteEmptyFolderOf(path);
}

}  // namespace QV
