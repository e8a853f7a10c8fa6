#include "engine/scene/nodes/object_list.h"

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CObjectList::TransferFields(Record& record) {
  record.Links(Elements);
}

void CObjectList::ForEachPart(Parts& parts) {
  parts.Own(Elements, Parts::Unresolved);
}

}  // namespace QV
