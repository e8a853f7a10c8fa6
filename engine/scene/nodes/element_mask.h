#pragma once

#include <map>

#include "engine/core/spatial/node.h"

namespace QV {

// Names other nodes by number.
class CElementMask : public Stored<CElementMask, CNode, "CElementMask", 1, 0> {
 public:
  std::map<uint32_t, CLink<CNode>> Value;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !Value.empty() || CNode::HasContent(); }

 protected:
  CBase* Duplicate() const override;  // without the children, in a clone too
  void FinishClone(const CBase& source, const PointerMap& map) override;
  Result ResolveOwnNames(NameFinder& finder) override;
};

}  // namespace QV
