#include "engine/core/class_factory.h"

#include <cstddef>
#include <new>

namespace QV {
namespace {

// Threads may still load when the process ends, and a library with the engine may be unloaded: the map lies
// in the library's own memory, and is never destroyed.
template <typename Map>
Map& MakeLasting() {
  struct Lasting {
    alignas(std::max_align_t) std::byte memory[48 << 10];
    std::pmr::monotonic_buffer_resource resource{memory, sizeof memory};
    Map map{&resource};
  };
  alignas(Lasting) static std::byte place[sizeof(Lasting)];
  return (new (place) Lasting)->map;
}

std::pmr::map<ClassID, const char*>& ClassNames() {
  static auto& names = MakeLasting<std::pmr::map<ClassID, const char*>>();
  return names;
}

}  // namespace

const std::pmr::map<ClassID, const char*>& ClassRegistry() {
  return ClassNames();
}

bool RegisterClassId(const char* name, ClassID id) {
  return ClassNames().try_emplace(id, name).second;
}

ClassFactoryMap& GetClassFactoryMap() {
  static auto& map = MakeLasting<ClassFactoryMap>();
  return map;
}

}  // namespace QV
