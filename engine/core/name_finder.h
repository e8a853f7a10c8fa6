#pragma once

#include <map>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "engine/core/base.h"

namespace QV {

// Finds objects again below another root, by their names. It goes through the root once for each class, so
// nothing there may be renamed or removed while it lasts.
class NameFinder {
 public:
  explicit NameFinder(CBase& root) : root(root) {}

  // The first object of the class, or with `kindOf` of a derived one, that has the name of another one: that
  // one itself where it is there.
  CBase* Find(const CBase& namesake, const ClassInfo& kind, bool kindOf = true);

  // Leads a link there; to none where there is none.
  template <typename T>
  void FindAgain(CLink<T>& link, const ClassInfo& kind = T::Info, bool kindOf = true) {
    if (link) link = static_cast<T*>(Find(*link, kind, kindOf));
  }

 private:
  struct Table {
    std::unordered_map<std::u16string_view, CBase*> byName;
    PointerMap byNamesake;  // a name may be long, and many links may lead to it
  };

  CBase& root;
  std::map<std::pair<ClassID, bool>, Table> tables;
};

}  // namespace QV
