#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/core/spatial/spatial.h"

namespace QV {

// A spatial object with others below it.
class CNode : public Stored<CNode, CSpatial, "CNode", 2, 5> {
 public:
  std::vector<CPointer<CSpatial>> Children;  // added with AddChild, which makes this their parent
  int32_t CustomID = 0;                      // by which hosts tell kinds of nodes apart
  bool ReceiveShadow = true;
  bool CastShadow = true;
  bool IsBlock = false;
  bool IsDummy = false;
  bool ActiveGizmo = false;
  float GizmoSize = 0;

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  Result ResolveReferences(const CLoadContext& context) override;

  // A child has one parent: QV_E_INVALIDARG for one that has a parent already, even this node, or that has
  // this node below it. QV_S_FALSE for null.
  virtual Result AddChild(CSpatial* child);
  virtual Result InsertChild(size_t index, CSpatial* child);
  virtual Result RemoveChild(CSpatial* child);
  virtual void RemoveAllChildren();
  // Answers the old child, or null when nothing changes.
  virtual CPointer<CSpatial> ReplaceChild(size_t index, CSpatial* child);
  virtual CSpatial* GetChild(size_t index) const {
    return index < Children.size() ? Children[index].Get() : nullptr;
  }
  int32_t IndexOfChild(const CSpatial* child) const;

  // A copy with copies of the children, and of theirs, in their places, but nothing else that they have. With
  // an identifier, nodes that have another CustomID are left out. What the map knows already is not copied
  // again.
  Result CopySubtreeWithMap(PointerMap& map, CPointer<CNode>& copy,
                            std::optional<int32_t> customID = {}) const;
  Result CopySubtree(CPointer<CNode>& copy, std::optional<int32_t> customID = {}) const;

  Result CollectObjects(std::vector<CSpatial*>& objects) override;
  void ListDataControlled(DataCollector& collector) override;
  Result ComputeBoundingBox() override;
  Result CollectChildBounds(CBound& bound, bool skipHidden) override;

  // Only nodes that have the identifier match, and what is no node.
  CBase* FindByNameWithCustomID(int32_t customID, const Search& search) override;
  void FindAllByNameWithCustomID(std::vector<CBase*>& found, int32_t customID, const Search& search) override;

 protected:
  // For CopySubtree: gives a plain copy the copies of its source's children. Those of objects that are left
  // out are null, unless they are asked for `always`.
  using CopyOf = std::function<CSpatial*(const CSpatial* object, bool always)>;
  virtual void CopyChildren(const CNode& source, const CopyOf& copyOf);

  void DropSharedChildren();  // after a load, for nodes that have to be the parent of each
};

}  // namespace QV
