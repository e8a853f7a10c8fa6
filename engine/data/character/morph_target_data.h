#pragma once

#include <vector>

#include "engine/core/records/custom_data.h"

namespace QV {

// A list of weights for each target morph.
class CMorphTargetData : public Stored<CMorphTargetData, CCustomData, "CMorphTargetData", 1, 0> {
 public:
  std::vector<std::vector<float>> WeightData;

  void Transfer(Record& record) override;
  void DescribeMembers(CMemberVisitor& visitor) override;
};

}  // namespace QV
