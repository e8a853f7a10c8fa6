#include "engine/core/class_factory.h"

namespace QV {
namespace {

std::map<ClassID, const char*>& ClassNames() {
  static auto& names = *new std::map<ClassID, const char*>;
  return names;
}

}  // namespace

const std::map<ClassID, const char*>& ClassRegistry() {
  return ClassNames();
}

bool RegisterClassId(const char* name, ClassID id) {
  return ClassNames().try_emplace(id, name).second;
}

ClassFactoryMap& GetClassFactoryMap() {
  static auto& map = *new ClassFactoryMap;
  return map;
}

void DeleteClassRegistry() {
  delete &GetClassFactoryMap();
  delete &ClassNames();
}

}  // namespace QV
