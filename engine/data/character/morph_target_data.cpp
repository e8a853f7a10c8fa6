#include "engine/data/character/morph_target_data.h"

#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMorphTargetData::Transfer(Record& record) {
  CCustomData::Transfer(record);
  record.Level(Info);
  record.List(WeightData, 4, [&record](std::vector<float>& weights) { record.Array(weights); });
}

void CMorphTargetData::DescribeMembers(CMemberVisitor& visitor) {
  visitor.Open(u"CMorphTargetData Member");
  visitor.Open(u"WeightData");
  for (uint32_t target = 0; target < WeightData.size(); ++target) {
    visitor.Open(u"Target Morph " + NumberToWideString(target));
    for (float& weight : WeightData[target]) visitor.Member(u"Weight", &weight);
    visitor.Close();
  }
  visitor.Close();
  visitor.Close();
  CCustomData::DescribeMembers(visitor);
}

}  // namespace QV
