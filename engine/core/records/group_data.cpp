#include "engine/core/records/group_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CGroupData::TransferFields(Record& record) {
  record.Links(Members);
}

void CGroupData::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Refer(Members, Parts::Saved);
}

void CGroupData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Open(u"Members");
  for (const CLink<CBase>& member : Members) visitor.ObjectMember({}, member);
  visitor.Close();
}

}  // namespace QV
