#include "engine/data/physics/drop_shadow_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CDropShadowData::TransferFields(Record& record) {
  record.Value(Opacity);
  record.Value(Color);
  record.Value(BackGround);
  record.Value(RootRts);
  record.Value(Transform);
}

void CDropShadowData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"Opacity", &Opacity);
  visitor.Member(u"Color", &Color);
  visitor.Member(u"BackGround", &BackGround);
  visitor.Member(u"Root RTS", &RootRts);
  visitor.Member(u"Transform", &Transform);
}

Result CDropShadowData::ComputeBoundingBox() {
  WorldBound.Centre = WorldMatrix.Translation();
  return QV_S_OK;
}

}  // namespace QV
