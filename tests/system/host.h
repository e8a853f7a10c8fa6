#pragma once

#include <dlfcn.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>

#include "plugins/repacker/repacker_plug.h"
#include "tests/system/stored_records.h"

namespace QV::Testing {

// A path for a file that goes with it.
struct ScratchFile {
  std::string path;

  explicit ScratchFile(const std::string& name)
      : path(std::filesystem::temp_directory_path() / (name + '.' + std::to_string(getpid()))) {}
  ~ScratchFile() { std::filesystem::remove(path); }
};

// Binds a plug-in for as long as it lives. Its symbols are offered to all that is bound later.
class Host {
 public:
  explicit Host(const char* plugin) : library(dlopen(plugin, RTLD_NOW | RTLD_GLOBAL)) {
    if (!library) throw std::runtime_error(dlerror());
    plug = Export<decltype(QVRepackerLinkPlug)>("QVRepackerLinkPlug")();
    Export<decltype(QVRepackerSetPlugParam)>("QVRepackerSetPlugParam")(plug, "od", 430, 429);
  }
  ~Host() {
    Export<decltype(QVRepackerUnlinkPlug)>("QVRepackerUnlinkPlug")(plug);
    dlclose(library);
  }

  int Install(const Bytes& content) {
    return plug->Repack(u"content", content.data(), static_cast<uint32_t>(content.size()),
                        Utf8ToWide(output.path).c_str(), false);
  }
  Bytes Installed() const { return ReadFile(output.path); }

 private:
  template <typename Function>
  Function* Export(const char* name) {
    return reinterpret_cast<Function*>(dlsym(library, name));
  }

  void* library;
  CQVTmrRepackerQ* plug;
  ScratchFile output{"installed"};
};

}  // namespace QV::Testing
