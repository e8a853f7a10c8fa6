#pragma once

#include <stdlib.h>

#include <filesystem>
#include <string>

namespace QV {

// A new folder for one test. The store's own folder inside it comes and goes with the store's files.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string name = std::filesystem::temp_directory_path() / "qv_store_XXXXXX";
    path = mkdtemp(name.data());
  }
  ~TemporaryFolder() { std::filesystem::remove_all(path); }

  std::filesystem::path Store() const { return path / "store"; }
  std::u16string StoreName() const { return (Store() / "").u16string(); }

 private:
  std::filesystem::path path;
};

}  // namespace QV
