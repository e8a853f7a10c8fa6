#pragma once

#include <map>
#include <vector>

#include "engine/scene/nodes/sel_node.h"

namespace QV {

// A 2D sprite. Below it hang a pivot, a holder below that, and a selector and numbered sub-pivots below the
// holder. Its children are sprites, each of which moves with one of the sub-pivots.
class CSpriteNode : public Stored<CSpriteNode, CNode, "CSpriteNode", 1, 0> {
 public:
  Unassigned<CLink<CSpriteNode>> PreviousSprite;  // which has this one as a child
  uint32_t AttachingSubPivotID = 0;               // there
  CPointer<CNode> PivotNode;
  CPointer<CNode> SubPivotHolder;
  CPointer<CSelNode> SpriteSelector;
  std::map<uint32_t, CPointer<CSpatial>> SubPivots;
  std::vector<CPointer<CSpatial>> Elements;  // hang below the sprite itself

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void EnumerateSubObjects(CSubObjectVisitor& visitor) override;  // nested as they move with each other
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;
  Result AssignTo(CBase* target, ReleaseList& released) override;  // hands over all that hangs below

  Result CreatePivotNodes();

  // A sprite has one place: QV_E_BADFORMAT for one that has another, QV_E_INVALIDARG without that sub-pivot.
  Result AddChildSprite(CSpriteNode* sprite, uint32_t subPivot);
  Result InsertChildSprite(size_t index, CSpriteNode* sprite, uint32_t subPivot);
  void AttachToSubPivot(CSpatial* subPivot, CSpriteNode* previous, uint32_t number);
  Result AddChild(CSpatial*) override { return QV_S_FALSE; }  // it takes a sub-pivot
  Result InsertChild(size_t, CSpatial*) override { return QV_S_FALSE; }
  Result RemoveChild(CSpatial* child) override;
  void RemoveAllChildren() override;
  CPointer<CSpatial> ReplaceChild(size_t index, CSpatial* sprite) override;  // at the same sub-pivot

  Result AddElement(CSpatial* object);
  Result RemoveElement(CSpatial* object);
  size_t GetElementCount() const { return Elements.size(); }
  CSpatial* GetElement(size_t index) const {
    return index < Elements.size() ? Elements[index].Get() : nullptr;
  }

  Result CollectObjects(std::vector<CSpatial*>& objects) override;
  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override;
  Result CollectChildBounds(CBound& bound, bool skipHidden) override;

 protected:
  void CopyChildren(const CNode& source, const CopyOf& copyOf) override;  // with the pivots and the elements

 private:
  CSpatial* GetSubPivot(uint32_t number) const;

  // Gives the parts below their parents, or takes these away.
  void Attach();
  void Detach();

  // Shows all parts but the children, until one fails.
  template <typename Visit>
  Result VisitParts(Visit visit) const;
};

}  // namespace QV
