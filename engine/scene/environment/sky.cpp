#include "engine/scene/environment/sky.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CSky::TransferFields(Record& record) {
  record.Link(SubObject, record.Since(2, 1));
  record.Value(FogIncluded);
}

void CSky::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(SubObject);
}

void CSky::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"FogIncluded", &FogIncluded);
}

}  // namespace QV
