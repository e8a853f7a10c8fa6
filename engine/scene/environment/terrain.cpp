#include "engine/scene/environment/terrain.h"

#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CTerrain::TransferFields(Record& record) {
  record.Link(PrimaryObject, record.Since(2, 1));
  if (record.Since(2, 2)) record.Link(SecondaryObject);
}

void CTerrain::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(SecondaryObject);
  parts.Own(PrimaryObject);
}

}  // namespace QV
