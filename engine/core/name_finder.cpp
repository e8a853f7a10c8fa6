#include "engine/core/name_finder.h"

#include <vector>

namespace QV {

CBase* NameFinder::Find(const CBase& namesake, const ClassInfo& kind, bool kindOf) {
  const auto [entry, isNewClass] = tables.try_emplace({kind.id, kindOf});
  Table& table = entry->second;
  if (isNewClass) {
    std::vector<CBase*> objects;
    root.FindAllByName(objects, {.Class = &kind, .KindOf = kindOf});
    for (CBase* object : objects) {
      table.byName.try_emplace(object->Name, object);
      table.byNamesake.emplace(object, object);
    }
  }
  const auto [found, isNew] = table.byNamesake.try_emplace(&namesake);
  if (isNew) found->second = table.byName[namesake.Name];
  return found->second;
}

}  // namespace QV
