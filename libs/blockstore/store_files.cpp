#include "libs/blockstore/store_files.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

namespace QV {
namespace {

constexpr std::string_view EXTENSION = ".tmp";
constexpr size_t DIGITS = 8;

// A folder inside one that everybody may write to, such as the system's temporary folder, is open in the same
// way: the users of a machine share it.
void MakeFolder(const std::string& folder) {
  if (mkdir(folder.c_str(), 0777) != 0) return;
  struct stat above;
  const bool shared = stat((folder + "/..").c_str(), &above) == 0 && (above.st_mode & S_ISVTX);
  if (shared) chmod(folder.c_str(), above.st_mode & 01777);
}

// False when somebody deleted the file before we had it.
bool Hold(File& file) {
  if (!file) return false;
  file.LockShared();
  return file.HasName();
}

}  // namespace

File CreateStoreFile(const std::string& folder, const std::string& prefix, std::string& path) {
  // Another process may remove the empty folder, or take the new file for a dead one, before we hold it.
  for (int attempt = 0; attempt < 100; ++attempt) {
    MakeFolder(folder);
    File file = File::CreateUnique(folder + prefix, EXTENSION.data(), 0600, path);
    if (Hold(file)) return file;
  }
  return {};
}

File OpenStoreFile(const std::string& path) {
  File file = File::OpenForUpdate(path);
  return Hold(file) ? std::move(file) : File();
}

bool IsStoreFileName(std::string_view name, std::string_view prefix) {
  if (name.size() != prefix.size() + DIGITS + EXTENSION.size()) return false;
  if (!name.starts_with(prefix) || !name.ends_with(EXTENSION)) return false;
  return name.substr(prefix.size(), DIGITS).find_first_not_of("0123456789ABCDEF") == name.npos;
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
  rmdir(path.substr(0, path.rfind('/')).c_str());
}

void DeleteUnheldFile(const std::string& path) {
  File file = File::OpenForUpdate(path);
  if (file && file.TryLockExclusive()) DeleteStoreFile(path);
}

}  // namespace QV
