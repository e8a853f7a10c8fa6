#include "engine/controls/deform/mesh_sel_control.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMeshSelControl::TransferFields(Record& record) {
  XYZSelBit.Transfer(record);
}

void CMeshSelControl::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"XYZSelBit", &XYZSelBit.Words);
}

}  // namespace QV
