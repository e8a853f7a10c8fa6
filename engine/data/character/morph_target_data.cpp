#include "engine/data/character/morph_target_data.h"

#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/record.h"

namespace QV {

void CMorphTargetData::TransferFields(Record& record) {
  record.List(WeightData, 4, [&record](std::vector<float>& weights) { record.Array(weights); });
}

void CMorphTargetData::DescribeFields(CMemberVisitor& visitor) {
  visitor.Open(u"WeightData");
  for (uint32_t target = 0; target < WeightData.size(); ++target) {
    visitor.Open(u"Target Morph " + NumberToWideString(target));
    for (float& weight : WeightData[target]) visitor.Member(u"Weight", &weight);
    visitor.Close();
  }
  visitor.Close();
}

}  // namespace QV
