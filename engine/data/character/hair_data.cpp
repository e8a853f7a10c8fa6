#include "engine/data/character/hair_data.h"

#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CHairData::TransferFields(Record& record) {
  record.Value(HairOffset);
  record.Array(HairXYZ);
  record.Array(WorldHairXYZ);
  if (record.Since(2, 1)) record.Array(BonePose);
  if (record.Since(2, 2)) record.Array(SecondBonePose);
  else SecondBonePose.resize(BonePose.size());
}

void CHairData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"HairOffset", &HairOffset);
  visitor.Member(u"HairXYZ", &HairXYZ);
  visitor.Member(u"WorldHairXYZ", &WorldHairXYZ);
  visitor.Member(u"BonePose", &BonePose);
  visitor.Member(u"BonePose", &SecondBonePose);
}

}  // namespace QV
