#include "engine/controls/data/data_description_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CDataDescriptionControl::CDescriptionKey::Transfer(Record& record) {
  CTimeKey::Transfer(record);
  record.KeyLevel(Info);
  record.Text(ID);
  record.Text(Description);
}

void CDataDescriptionControl::CDescriptionKey::DescribeMembers(CMemberVisitor& visitor) {
  CTimeKey::DescribeMembers(visitor);
  visitor.Member(u"ID", &ID);
  visitor.Member(u"Description", &Description);
}

void CDataDescriptionControl::TransferFields(Record& record) {
  record.Keys(Keys);
}

void CDataDescriptionControl::DescribeMembers(CMemberVisitor& visitor) {
  DescribeKeys(visitor, u"CDataDescriptionControl Member", Keys);
  CControl::DescribeMembers(visitor);
}

}  // namespace QV
