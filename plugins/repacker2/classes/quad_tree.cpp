#include "plugins/repacker2/classes/quad_tree.h"

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CQuadTree::TransferFields(Record& record) {
  record.Value(Key.value);
  record.Value(ParamA.value);
  record.Value(ParamB.value);
  for (CPointer<CBase>& child : Children) record.Link(child, record.Since(2, 1));
}

void CQuadTree::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  for (CPointer<CBase>& child : Children) parts.Own(child, Parts::Unresolved);
}

}  // namespace QV
