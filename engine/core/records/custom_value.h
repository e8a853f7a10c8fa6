#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "engine/core/base.h"

namespace QV {

// A value of one of several types, as scripts have them.
class CCustomValue {
 public:
  struct Pair;
  using Table = std::vector<Pair>;

  // In the order of the stored kinds, of which the first, for an empty value, is -1.
  std::variant<std::monostate, int32_t, float, std::string, uint8_t, bool, CLink<CBase>, Table> Content;

  // `depth` counts the tables around the value.
  void Transfer(Record& record, int depth = 0);
  void ForEachPart(Parts& parts);

  // Whether neither the value nor one in its tables is empty; others can't be stored.
  bool IsComplete() const;
};

struct CCustomValue::Pair {
  CCustomValue Key;
  CCustomValue Value;
};

}  // namespace QV
