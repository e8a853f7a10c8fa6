#pragma once

#include <vector>

#include "engine/core/animation/tamor.h"

namespace QV {

// A node without a place in the scene: only a parent and children of its own kind.
class CNodeLite : public Stored<CNodeLite, CTamor, "CNodeLite", 1, 0> {
 public:
  Unassigned<CLink<CNodeLite>> Parent;
  std::vector<CPointer<CNodeLite>> Children;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;

  // A child has one parent: QV_E_INVALIDARG for one that has a parent already, QV_S_FALSE for null.
  Result AddChild(CNodeLite* child);
  Result RemoveChild(CNodeLite* child);

  // A copy with copies of the nodes below, but nothing else that they have. What the map knows already is not
  // copied again.
  virtual Result CopySubtreeWithMap(PointerMap& map, CPointer<CNodeLite>& copy) const;
  virtual Result CopySubtree(CPointer<CNodeLite>& copy) const;

  // Hands the children over.
  Result AssignTo(CBase* target, ReleaseList& released) override;

  void ListDataControlled(DataCollector& collector) override;

 private:
  void GiveChildrenTo(CNodeLite* parent);
};

}  // namespace QV
