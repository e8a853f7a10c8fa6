#include "engine/controls/deform/mesh_sel_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMeshSelControl::Transfer(Record& record) {
  CDataControl::Transfer(record);
  record.Level(Info);
  XYZSelBit.Transfer(record);
}

void CMeshSelControl::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CMeshSelControl Member");
  visitor.Member(u"XYZSelBit", &XYZSelBit.Words);
  visitor.Close();
  CDataControl::DescribeMembers(visitor);
}

}  // namespace QV
