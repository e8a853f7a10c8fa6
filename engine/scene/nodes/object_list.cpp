#include "engine/scene/nodes/object_list.h"

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CObjectList::Transfer(Record& record) {
  CBase::Transfer(record);
  record.Level(Info);
  record.Links(Elements);
}

void CObjectList::ForEachPart(Parts& parts) {
  parts.Own(Elements, Parts::Unresolved);
}

}  // namespace QV
