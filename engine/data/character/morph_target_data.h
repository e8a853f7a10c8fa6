#pragma once

#include <vector>

#include "engine/core/records/custom_data.h"

namespace QV {

// A list of weights for each target morph.
class CMorphTargetData : public Stored<CMorphTargetData, CCustomData, "CMorphTargetData", 1, 0> {
 public:
  std::vector<std::vector<float>> WeightData;

  void TransferFields(Record& record) override;
  void DescribeFields(CMemberVisitor& visitor) override;
};

}  // namespace QV
