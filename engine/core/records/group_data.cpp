#include "engine/core/records/group_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CGroupData::Transfer(Record& record) {
  CTamor::Transfer(record);
  record.Level(Info);
  record.Links(Members);
}

void CGroupData::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Refer(Members, Parts::Saved);
}

void CGroupData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CGroupData Member");
  visitor.Open(u"Members");
  for (const CLink<CBase>& member : Members) visitor.ObjectMember({}, member);
  visitor.Close();
  visitor.Close();
  CTamor::DescribeMembers(visitor);
}

}  // namespace QV
