#include "engine/data/character/uv_map_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CUVMapData::TransferFields(Record& record) {
  record.Value(cap);
  record.SkipBytes(3);
  record.Value(angle);
  record.Value(Type);
  record.Value(R_XYZ);
  record.Value(Align);
  record.Value(Uoffset);
  record.Value(Voffset);
  record.Value(UTiling);
  record.Value(VTiling);
}

void CUVMapData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"cap", &cap);
  visitor.Member(u"angle", &angle);
  visitor.Member(u"Type", &Type);
  visitor.Member(u"R_XYZ", &R_XYZ);
  visitor.Member(u"Align", &Align);
  visitor.Member(u"Uoffset", &Uoffset);
  visitor.Member(u"Voffset", &Voffset);
  visitor.Member(u"UTiling", &UTiling);
  visitor.Member(u"VTiling", &VTiling);
}

}  // namespace QV
