#pragma once

#include <map>
#include <memory_resource>
#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/core/base.h"

namespace QV {

// Makes a new object of some class; it has no owner yet.
using ClassCreator = CBase* (*)();

// From the name under which a class is stored to what makes its objects. Names are compared byte for byte.
class ClassFactoryMap {
 public:
  ClassFactoryMap() = default;
  explicit ClassFactoryMap(std::pmr::memory_resource* memory) : creators(memory) {}

  void Register(std::string_view name, ClassCreator creator) {
    creators.insert_or_assign(std::pmr::string(name), creator);
  }

  // Null for a class that nobody registered.
  ClassCreator Find(std::string_view name) const {
    const auto entry = creators.find(name);
    return entry == creators.end() ? nullptr : entry->second;
  }

  const auto& Creators() const { return creators; }

 private:
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  std::pmr::unordered_map<std::pmr::string, ClassCreator, Hash, std::equal_to<>> creators;
};

// The classes that this plug-in can load. Each plug-in has a map of its own.
ClassFactoryMap& GetClassFactoryMap();

// The names of the classes that are registered and of their bases, by their numbers.
const std::pmr::map<ClassID, const char*>& ClassRegistry();

// False when the number is taken: its first name stays.
bool RegisterClassId(const char* name, ClassID id);

template <typename Class>
CBase* CreateObject() {
  return new Class;
}

// Under its own name, or under a second one that files know it by.
template <typename Class>
void RegisterClass(std::string_view name = Class::Info.name) {
  static_assert(HasLevelForItsFields<Class>,
                "only a class that derives from Stored has a level for its fields");
  if constexpr (Class::Info.hasRecords) {
    GetClassFactoryMap().Register(name, &CreateObject<Class>);
    for (const ClassInfo* info = &Class::Info; info; info = info->base) RegisterClassId(info->name, info->id);
  }
}

template <typename... Classes>
void RegisterClasses() {
  (RegisterClass<Classes>(), ...);
}

}  // namespace QV
