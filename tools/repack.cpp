// Installs one content file as a host product does: binds the plug-in by its path and drives it through what
// it exports.

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <memory>
#include <string>

#include "platform/code_page.h"
#include "plugins/repacker/repacker_plug.h"

namespace {

constexpr const char* PRODUCT = "od";
constexpr uint16_t HOST_VERSION = 430;
constexpr uint16_t LAST_VERSION = 429;

// The whole file in memory, without copying it there.
class MappedFile {
 public:
  explicit MappedFile(const char* path) {
    const int file = open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    struct stat status {};
    if (file >= 0 && fstat(file, &status) == 0) {
      size = static_cast<size_t>(status.st_size);
      if (S_ISREG(status.st_mode)) data = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
      problem = !S_ISREG(status.st_mode) ? "is no file" : size == 0 ? "is empty" : nullptr;
    }
    if (data == MAP_FAILED && !problem) problem = std::strerror(errno);
    if (file >= 0) close(file);
  }
  ~MappedFile() {
    if (data != MAP_FAILED) munmap(data, size);
  }

  void* data = MAP_FAILED;
  size_t size = 0;
  const char* problem = nullptr;  // why there is no data
};

const char* Explain(int code) {
  switch (code) {
    case 2:
      return "is no content that the engine can read";
    case 3:
      return "can't be written";
    case 4:
      return "needs more memory than there is";
    case 98:
      return "was made by a newer engine";
    default:
      return "was refused by the plug-in";
  }
}

int Fail(const char* what, const char* why) {
  std::fprintf(stderr, "%s: %s\n", what, why);
  return 1;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 4) return Fail("usage", "repack PLUGIN INPUT OUTPUT");
  const char* pluginPath = arguments[1];
  const char* input = arguments[2];
  const char* output = arguments[3];

  void* library = dlopen(pluginPath, RTLD_NOW | RTLD_LOCAL);
  if (!library) return Fail(pluginPath, dlerror());
  const auto link = reinterpret_cast<decltype(&QVRepackerLinkPlug)>(dlsym(library, "QVRepackerLinkPlug"));
  const auto unlink =
      reinterpret_cast<decltype(&QVRepackerUnlinkPlug)>(dlsym(library, "QVRepackerUnlinkPlug"));
  const auto set =
      reinterpret_cast<decltype(&QVRepackerSetPlugParam)>(dlsym(library, "QVRepackerSetPlugParam"));
  if (!link || !unlink || !set) return Fail(pluginPath, "is no repacker plug-in");

  const std::unique_ptr<CQVTmrRepackerQ, decltype(unlink)> plug(link(), unlink);
  if (!plug || !set(plug.get(), PRODUCT, HOST_VERSION, LAST_VERSION))
    return Fail(pluginPath, "doesn't serve this host");

  const MappedFile content(input);
  if (content.problem) return Fail(input, content.problem);
  if (content.size > UINT32_MAX) return Fail(input, "is larger than content can be");
  const std::u16string name = QV::Utf8ToWide(input);
  const std::u16string path = QV::Utf8ToWide(output);
  if (QV::WideToUtf8(path) != output) return Fail(output, "has a name that isn't UTF-8");
  const int code =
      plug->Repack(name.c_str(), content.data, static_cast<uint32_t>(content.size), path.c_str(), false);
  if (code != 0) return Fail(code == 3 ? output : input, Explain(code));
  std::printf("%s: installed as %s\n", input, output);
  return 0;
}
