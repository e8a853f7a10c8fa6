#pragma once

#include <vector>

#include "engine/core/animation/tamor.h"

namespace QV {

// Objects that belong together without belonging to the group.
class CGroupData : public Stored<CGroupData, CTamor, "CGroupData", 1, 0> {
 public:
  std::vector<CLink<CBase>> Members;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Members.empty() || CTamor::HasContent(); }
};

}  // namespace QV
