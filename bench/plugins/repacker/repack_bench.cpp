// Repacks a file of 1 GB, or of so many MB as its argument says, beside a plain copy of it, both synced, and
// tells how much memory that takes beyond the input.

#include <dlfcn.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "engine/core/records/raw_data.h"
#include "plugins/repacker/repacker_plug.h"
#include "tests/engine/core/content.h"

namespace {

using namespace QV::Testing;

// Takes an empty content file, puts the new size in place of its last four bytes and lets that
// many bytes follow. The content is written in whole pieces of 1 MB, so the size has to be a
// multiple of that, as main makes it.
void WriteContent(const std::filesystem::path& path, uint32_t size) {
  const Bytes frame = MakeFile({}, {}, {}, {});
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(frame.data()), static_cast<std::streamsize>(frame.size() - 4));
  file.write(reinterpret_cast<const char*>(&size), sizeof size);
  const std::string piece(1 << 20, 'x');
  for (size_t written = 0; written < size; written += piece.size()) file << piece;
}

double Seconds(const auto& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

long PeakMegabytes() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives this in kilobytes. It is the highest value of this process so far, without
  // children such as cp, but with the pages of the mapped input that were resident.
  return usage.ru_maxrss / 1024;
}

}  // namespace

int main(int count, char** arguments) {
  // The size in bytes has to fit in 32 bits, so 4095 is the largest argument that does.
  const auto megabytes = static_cast<uint32_t>(count > 1 ? std::atoi(arguments[1]) : 1024);
  const auto folder = std::filesystem::temp_directory_path() / ("repack_bench." + std::to_string(getpid()));
  std::filesystem::create_directory(folder);
  const auto input = folder / "input", output = folder / "output", copy = folder / "copy";
  WriteContent(input, megabytes << 20);
  // Writes the input out first, so that this doesn't go on during the rounds.
  if (std::system(("sync '" + input.string() + "'").c_str()) != 0) return 1;

  void* library = dlopen(PLUGIN_PATH, RTLD_NOW | RTLD_LOCAL);
  if (!library) return 1;
  // The header gives only the type here; the function itself comes from the loaded library.
  const auto link = reinterpret_cast<decltype(&QVRepackerLinkPlug)>(dlsym(library, "QVRepackerLinkPlug"));
  const auto set =
      reinterpret_cast<decltype(&QVRepackerSetPlugParam)>(dlsym(library, "QVRepackerSetPlugParam"));
  CQVTmrRepackerQ* plug = link();
  set(plug, "od", 430, 0);

  const size_t size = std::filesystem::file_size(input);
  FILE* file = std::fopen(input.c_str(), "rb");
  void* content = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, fileno(file), 0);
  const std::string command =
      "cp '" + input.string() + "' '" + copy.string() + "' && sync '" + copy.string() + "'";

  // The best of three rounds counts, for the copy as well as for the repacking. Old outputs are
  // removed outside the timed part, and any failure stays in the code, which becomes the exit
  // code.
  double repack = 1e9, cp = 1e9;
  int code = 0;
  for (int round = 0; round < 3; ++round) {
    std::filesystem::remove(output);
    repack = std::min(repack, Seconds([&] {
                        code |= plug->Repack(u"input", content, static_cast<uint32_t>(size),
                                             output.u16string().c_str(), false);
                      }));
    std::filesystem::remove(copy);
    cp = std::min(cp, Seconds([&] { code |= std::system(command.c_str()); }));
  }
  std::printf(
      "repack %.2f s, cp and sync %.2f s, ratio %.2f; peak memory %ld MB for %zu MB of input (code %d)\n",
      repack, cp, repack / cp, PeakMegabytes(), size >> 20, code);
  std::filesystem::remove_all(folder);
  return code;
}
