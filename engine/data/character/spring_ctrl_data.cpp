#include "engine/data/character/spring_ctrl_data.h"

#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CSpringCtrlData::SpringNodeData::Transfer(Record& record) {
  record.Text(NodeName);
  record.List(CnntNodeNames, 4, [&record](std::u16string& name) { record.Text(name); });
  record.Array(SpringControlData);
  record.Value(Modify.Active);
  record.Value(Modify.Padding);
  record.Value(Modify.MassRatio);
  record.Value(Modify.SpringRatio);
  record.Value(Modify.DampRatio);
}

void CSpringCtrlData::TransferFields(Record& record) {
  record.List(SpringDataList, 28, [&record](SpringNodeData& node) { node.Transfer(record); });
}

void CSpringCtrlData::SpringParams::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"Gravity", &Gravity);
  visitor.Member(u"Max Length", &MaxLength);
  visitor.Member(u"K", &K);
  visitor.Member(u"Damp", &Damp);
  visitor.Member(u"Max Angle", &MaxAngle);
  visitor.Member(u"Mass", &Mass);
  visitor.Member(u"Not Used", &NotUsed);
  visitor.Member(u"Move Activity", &MoveActivity);
  visitor.Member(u"Type", &Type);
}

void CSpringCtrlData::SpringNodeData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Member(u"NodeName", &NodeName);
  visitor.Open(u"Modify Data");
  visitor.Member(u"Active", &Modify.Active);
  visitor.Member(u"MassRatio", &Modify.MassRatio);
  visitor.Member(u"SpringRatio", &Modify.SpringRatio);
  visitor.Member(u"DampRatio", &Modify.DampRatio);
  visitor.Close();
  visitor.Open(u"Cnnt Node Name");
  for (uint32_t i = 0; i < CnntNodeNames.size(); ++i)
    visitor.Member(NumberToWideString(i), &CnntNodeNames[i]);
  visitor.Close();
  DescribeKeys(visitor, u"Spring Control Data", SpringControlData);
}

void CSpringCtrlData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CSpringCtrlData Members");
  DescribeKeys(visitor, u"Spring Data", SpringDataList);
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

}  // namespace QV
