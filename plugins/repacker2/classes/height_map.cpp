#include "plugins/repacker2/classes/height_map.h"

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void Older::CHeightMap::Transfer(Record& record) {
  CTamor::Transfer(record);
  record.Level(Info);
  record.Link(Child, record.Since(2, 1));
}

void Older::CHeightMap::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(Child, Parts::Unresolved);
}

}  // namespace QV
