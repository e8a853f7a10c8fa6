#include "engine/core/class_factory.h"

namespace QV {
namespace {

std::map<ClassID, const char*>& ClassNames() {
  static std::map<ClassID, const char*> names;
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
  static ClassFactoryMap map;
  return map;
}

}  // namespace QV
