#include "engine/scene/environment/sky.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CSky::Transfer(Record& record) {
  CTamor::Transfer(record);
  record.Level(Info);
  record.Link(SubObject, record.Since(2, 1));
  record.Value(FogIncluded);
}

void CSky::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(SubObject);
}

void CSky::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CSky Member");
  visitor.Member(u"FogIncluded", &FogIncluded);
  visitor.Close();
  CTamor::DescribeMembers(visitor);
}

}  // namespace QV
