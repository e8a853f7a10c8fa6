#pragma once

#include <map>
#include <utility>
#include <vector>

#include "engine/core/spatial/node.h"

namespace QV {

// A node that shows one of its children at a time. A frame evaluates that one alone, so the hidden ones cost
// nothing. Children are known by identifiers; one that is registered a second time has a copy there that
// shares its meshes and shapes.
class CSelNode : public Stored<CSelNode, CNode, "CSelNode", 1, 4> {
 public:
  Unassigned<int32_t> SelNodeNo = 0;  // the identifier of the child to show, or negative; not stored
  Unassigned<Time> SelTime = 0;
  Unassigned<float> OpacityFactor = 1;
  CLink<CNode> ReferenceNode;
  Personal<std::vector<uint32_t>> RtMasks;
  Personal<std::vector<std::pair<int32_t, uint32_t>>> RtMaskPriorities;  // with the priority in front
  uint32_t Mask = 0;
  uint32_t Layer = 0;
  Personal<uint32_t> RtLayer;  // the layer now: controls may change it until the next evaluation
  std::vector<int32_t> RelativeLayer;
  // Controls write those values through here, so that none stays when the node is evaluated at an earlier
  // time.
  Unassigned<OwnValue<int32_t>> OwnSelNodeNo;
  Unassigned<OwnValue<Time>> OwnSelTime;
  Unassigned<OwnValue<float>> OwnOpacityFactor;
  OwnValue<std::vector<int32_t>> OwnRelativeLayer;
  std::map<uint32_t, CLink<CSpatial>> MapInfo;   // the children by their identifiers
  std::map<uint32_t, int32_t> ReferenceMapInfo;  // from a copy's identifier to that of what it shows

  void TransferFields(Record& record) override;
  void ForEachPart(Parts& parts) override;
  void DescribeFields(CMemberVisitor& visitor) override;
  bool HasContent() override { return !MapInfo.empty() || CNode::HasContent(); }
  Result ResolveReferences(const CLoadContext& context) override;
  Result AssignTo(CBase* target, ReleaseList& released) override;  // hands the children over

  // Registers a child under the first identifier that is free from the number of children on.
  Result AddChild(CSpatial* child) override;
  Result InsertChild(size_t, CSpatial*) override { return QV_S_FALSE; }  // there is no order to insert into
  Result RemoveChild(CSpatial* child) override;                          // under all its identifiers
  void RemoveAllChildren() override;
  Result RemoveChildByID(uint32_t identifier);

  // Registers a child under an identifier. Answers what was there before, or the child itself; null when the
  // child is refused. Children without any identifier left are removed.
  CPointer<CSpatial> ReplaceChild(size_t identifier, CSpatial* child) override;

  CSpatial* GetChild(size_t identifier) const override;
  Result FindChildID(const CSpatial* child, uint32_t& identifier) const;

  // The same, but for a copy the identifier of what it shows.
  Result GetReferenceIDOfChild(const CSpatial* child, uint32_t& identifier) const;
  void SetReference(uint32_t identifier, uint32_t referenced);

  // Only this node: SceneOrder adds the child that is shown.
  Result CollectObjects(std::vector<CSpatial*>& objects) override;
  void ListDataControlled(DataCollector& collector) override;

  // Runs the node's own controls, and evaluates the child that they ask for.
  Result ApplyControls(Time time) override;
  Result ApplyOwnControls(Time time) { return CSpatial::ApplyControls(time); }
  // That child and all below it become Active, and nothing below the others. Null when none is to be shown.
  CSpatial* ActivateChild();

  // The shown child's alone: the others stand where they were shown last.
  Result ComputeBoundingBox() override;
  Result CollectChildBounds(CBound& bound, bool skipHidden) override;

 protected:
  void BeginFrame(bool isEarlier) override;
  void CopyChildren(const CNode& source, const CopyOf& copyOf) override;
  Result ResolveOwnNames(NameFinder& finder) override;
  bool Hides(const CSpatial& child) const override { return hasChosen && &child != activeChild.Get(); }
  void ForgetHidden() override { hidesOthers = false; }

 private:
  bool IsChild(const CSpatial* object) const { return object && object->Parent == this; }
  CSpatial* GetActiveChild() const { return IsChild(activeChild) ? activeChild.Get() : nullptr; }
  bool ActivateAll(int64_t shown);
  void GiveChildrenTo(CSelNode* parent);

  // Each child with one identifier: what loses that is the only one to go.
  bool IsOneToOne() const { return allRegistered && MapInfo.size() == Children.size(); }
  // Children without identifiers, or the only one of them, and references of identifiers without children.
  void DropUnregistered(CSpatial* only);

  int64_t GetShownID() const;
  CSpatial* GetShownChild() const;

  // How hiding works. At the start of a frame a selector chooses its child, and ActivateChild makes that one
  // and all below it Active, and what is below the others inactive. To look at all of it once is enough
  // (hidesOthers): then only the child of the last frame and the present one have to be gone through, until
  // something hidden becomes Active. Whoever makes it so tells the selectors above, through NoteNewBelow: a
  // new child, an assignment, or a frame that a host evaluates of a hidden part alone. A host that sets a
  // child's Active itself is found out, as the children are asked for theirs in each frame. Walks with the
  // scope Shown pass over what is known to be inactive. A hidden object that a shown one follows is still
  // placed, but gets no data (see WokenObjects).
  Personal<bool> allRegistered;  // no child is without an identifier
  Personal<bool> hasChosen;      // the child to show, the last time:
  Personal<CLink<CSpatial>> activeChild;
  Personal<bool> hidesOthers;  // since then nothing below the other children is Active
};

}  // namespace QV
