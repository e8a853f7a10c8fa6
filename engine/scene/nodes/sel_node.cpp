#include "engine/scene/nodes/sel_node.h"

#include <algorithm>
#include <new>
#include <ranges>
#include <string>
#include <utility>

#include "base/text.h"
#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"
#include "engine/scene/evaluation.h"
#include "engine/scene/instance_copy.h"

namespace QV {
namespace {

// All that is below an object, but for what other selectors hide there: that isn't Active anyway. Answers how
// many objects have a place in the scene.
size_t SetActive(CSpatial& root, bool active) {
  size_t count = 0;
  Walk walk(Walk::Shown);
  walk.Start(&root);
  while (CBase* object = walk.Next()) {
    auto* spatial = dynamic_cast<CSpatial*>(object);
    if (!spatial) continue;
    spatial->Active = active;
    ++count;
  }
  return count;
}

}  // namespace

void CSelNode::TransferFields(Record& record) {
  if (record.Since(1, 2)) {
    record.Value(Layer);
    record.Value(Mask);
  }
  if (record.Since(1, 3)) {
    record.Entries(MapInfo, 12, [&record](uint32_t& identifier, CLink<CSpatial>& child) {
      record.Value(identifier);
      record.Link(child);
    });
  }
  if (!record.Since(1, 4)) return;
  record.Link(ReferenceNode);
  record.Array(record.Reading() ? RelativeLayer : OwnRelativeLayer.Of(RelativeLayer));
  record.Entries(ReferenceMapInfo, 8, [&record](uint32_t& identifier, int32_t& referenced) {
    record.Value(identifier);
    record.Value(referenced);
  });
}

void CSelNode::ForEachPart(Parts& parts) {
  if (parts.SkipsHidden() && hidesOthers) {
    CSpatial::ForEachPart(parts);
    CPointer<CSpatial> shown = GetActiveChild();
    return parts.Own(shown);
  }
  CNode::ForEachPart(parts);
  parts.Count({.Frame = parts.StepsOf(Children).End});  // it goes through them on its own account
  parts.Refer(ReferenceNode);
  // Like links to an owner, a clone's lead to its own children at once. A copy without children has none.
  parts.Each(MapInfo, [&parts](auto& entry) { parts.Owner(entry.second); });
  parts.Each(ReferenceMapInfo, [](auto&) {});
}

void CSelNode::DescribeFields(CMemberVisitor& visitor) {
  const auto describe = [&visitor](std::u16string_view name, int64_t identifier) {
    visitor.TextMember(name, NumberToWideString(identifier));
  };
  visitor.Member(u"SelNodeNo", &SelNodeNo);
  visitor.TimeMember(u"SelTime", SelTime);
  visitor.Member(u"OpacityFactor", &OpacityFactor);
  visitor.Member(u"Mask", &Mask);
  visitor.Member(u"Layer", &Layer);
  visitor.Member(u"RtLayer", &RtLayer);
  visitor.Open(u"MapInfo");
  uint32_t index = 0;
  for (const auto& [identifier, child] : MapInfo) {
    visitor.OpenElement(index++);
    describe(u"ID", identifier);
    visitor.ObjectMember(u"Child", child);
    visitor.Close();
  }
  visitor.Close();
  visitor.Open(u"ReferenceMapInfo");
  index = 0;
  for (const auto& [identifier, referenced] : ReferenceMapInfo) {
    visitor.OpenElement(index++);
    describe(u"ID", identifier);
    describe(u"Ref", referenced);
    visitor.Close();
  }
  visitor.Close();
  visitor.Member(u"Relative Layer", &RelativeLayer);
}

// Before version 1.03 the children had no identifiers but their places.
Result CSelNode::ResolveReferences(const CLoadContext& context) {
  if (MapInfo.empty()) {
    for (uint32_t i = 0; i < Children.size(); ++i) {
      if (Children[i]) MapInfo.emplace(i, Children[i]);
    }
  }
  const Result result = CNode::ResolveReferences(context);
  DropSharedChildren();
  for (auto& [identifier, child] : MapInfo) {
    if (child && child->Parent != this) child = nullptr;
  }
  return result;
}

Result CSelNode::ResolveOwnNames(NameFinder& finder) {
  finder.FindAgain(ReferenceNode);
  return CNode::ResolveOwnNames(finder);
}

void CSelNode::CopyChildren(const CNode& source, const CopyOf& copyOf) {
  CNode::CopyChildren(source, copyOf);
  const auto& selector = static_cast<const CSelNode&>(source);
  for (const auto& [identifier, child] : selector.MapInfo) {
    if (CSpatial* copy = copyOf(child, false)) MapInfo.emplace(identifier, copy);
  }
  for (const auto& reference : selector.ReferenceMapInfo) {
    if (MapInfo.contains(reference.first)) ReferenceMapInfo.insert(reference);
  }
}

void CSelNode::GiveChildrenTo(CSelNode* parent) {
  for (const CPointer<CSpatial>& child : Children) {
    if (child->Parent == this) child->SetParent(parent);
  }
}

Result CSelNode::AssignTo(CBase* target, ReleaseList& released) try {
  if (target == this) return QV_S_OK;
  auto* node = dynamic_cast<CSelNode*>(target);
  if (const Result result = Stored::AssignTo(target, released); result.Failed()) return result;
  node->allRegistered = false;
  node->RtMasks = RtMasks;
  node->RtMaskPriorities = RtMaskPriorities;
  GiveChildrenTo(node);
  RemoveAllChildren();
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CSelNode::AddChild(CSpatial* child) {
  if (!child) return QV_S_FALSE;
  if (child->Parent) return child->Parent == this ? QV_S_OK : QV_E_INVALIDARG;
  uint32_t identifier = static_cast<uint32_t>(Children.size());
  while (MapInfo.contains(identifier)) ++identifier;
  return ReplaceChild(identifier, child) ? QV_S_OK : QV_E_INVALIDARG;
}

Result CSelNode::RemoveChild(CSpatial* child) {
  if (!IsOneToOne()) {
    if (std::erase_if(MapInfo, [child](const auto& entry) { return entry.second == child; }))
      DropUnregistered(nullptr);
    return QV_S_OK;
  }
  uint32_t identifier = 0;
  const bool isLast = !MapInfo.empty() && MapInfo.rbegin()->second == child;  // hosts go back from there
  if (isLast) identifier = MapInfo.rbegin()->first;
  if (isLast || FindChildID(child, identifier).Ok()) static_cast<void>(RemoveChildByID(identifier));
  return QV_S_OK;
}

Result CSelNode::RemoveChildByID(uint32_t identifier) {
  const CPointer<CSpatial> child = GetChild(identifier);
  const bool isOneToOne = IsOneToOne();
  if (!MapInfo.erase(identifier)) return QV_S_FALSE;
  ReferenceMapInfo.erase(identifier);
  DropUnregistered(isOneToOne ? child : nullptr);
  return QV_S_OK;
}

void CSelNode::RemoveAllChildren() {
  CNode::RemoveAllChildren();
  MapInfo.clear();
  ReferenceMapInfo.clear();
}

void CSelNode::DropUnregistered(CSpatial* only) {
  if (only) return static_cast<void>(CNode::RemoveChild(only));
  // Marked as Dirty, which costs no memory: what has begun has to end.
  for (const CPointer<CSpatial>& child : Children) child->Dirty = false;
  for (const auto& [identifier, child] : MapInfo) {
    if (child) child->Dirty = true;
  }
  std::erase_if(Children, [](const CPointer<CSpatial>& child) {
    if (child->Dirty) return false;
    child->SetParent(nullptr);
    return true;
  });
  std::erase_if(ReferenceMapInfo, [this](const auto& entry) { return !MapInfo.contains(entry.first); });
  allRegistered = true;
  Modified = true;
}

CPointer<CSpatial> CSelNode::ReplaceChild(size_t place, CSpatial* child) try {
  const auto identifier = static_cast<uint32_t>(place);
  const bool isNew = !MapInfo.contains(identifier);
  const CPointer<CSpatial> old = isNew ? child : GetChild(identifier);
  if (!child || (old == child && !isNew)) return old;

  uint32_t shown = 0;
  const bool isOneToOne = IsOneToOne(), isChild = IsChild(child) && GetReferenceIDOfChild(child, shown).Ok();
  CPointer<CSpatial> added = child;
  if (isChild && MakeInstanceCopy(*child, added).Failed()) return nullptr;
  const CLink<CSpatial> link(added);
  CLink<CSpatial>& entry = MapInfo[identifier];
  if (CNode::AddChild(added).Failed()) {
    if (isNew) MapInfo.erase(identifier);
    return nullptr;
  }
  entry = link;
  if (isChild) SetReference(identifier, shown);
  else ReferenceMapInfo.erase(identifier);
  if (!isNew) DropUnregistered(isOneToOne ? old : nullptr);
  return old;
} catch (const std::bad_alloc&) {
  return nullptr;
}

CSpatial* CSelNode::GetChild(size_t identifier) const {
  const auto entry = MapInfo.find(static_cast<uint32_t>(identifier));
  return entry != MapInfo.end() && IsChild(entry->second) ? entry->second.Get() : nullptr;
}

Result CSelNode::FindChildID(const CSpatial* child, uint32_t& identifier) const {
  if (!child) return QV_E_INVALIDARG;
  const auto isChild = [child](const auto& entry) { return entry.second == child; };
  const auto entry = std::ranges::find_if(MapInfo, isChild);
  if (entry == MapInfo.end()) return QV_E_FAIL;
  identifier = entry->first;
  return QV_S_OK;
}

Result CSelNode::GetReferenceIDOfChild(const CSpatial* child, uint32_t& identifier) const {
  const Result result = FindChildID(child, identifier);
  if (result.Failed()) return result;
  const auto reference = ReferenceMapInfo.find(identifier);
  if (reference != ReferenceMapInfo.end()) identifier = static_cast<uint32_t>(reference->second);
  return QV_S_OK;
}

// What showed the same as a node that becomes a copy now shows what that one does.
void CSelNode::SetReference(uint32_t identifier, uint32_t referenced) {
  const auto value = static_cast<int32_t>(referenced);
  if (!ReferenceMapInfo.insert_or_assign(identifier, value).second) return;
  for (auto& [copy, shown] : ReferenceMapInfo) {
    if (shown == static_cast<int32_t>(identifier)) shown = value;
  }
}

Result CSelNode::CollectObjects(std::vector<CSpatial*>& objects) {
  return CSpatial::CollectObjects(objects);
}

void CSelNode::ListDataControlled(DataCollector& collector) {
  CSpatial::ListDataControlled(collector);
  collector.Add(*this);
}

void CSelNode::BeginFrame(bool isEarlier) {
  CNode::BeginFrame(isEarlier);
  OwnSelNodeNo.BeginFrame(SelNodeNo, isEarlier);
  OwnSelTime.BeginFrame(SelTime, isEarlier);
  OwnOpacityFactor.BeginFrame(OpacityFactor, isEarlier);
  OwnRelativeLayer.BeginFrame(RelativeLayer, isEarlier);
  RtLayer = Layer;
  if (!isEarlier) return;
  RtMasks.clear();
  RtMaskPriorities.clear();
}

// Where nothing has the wanted identifier, the next one counts, then the first of all.
int64_t CSelNode::GetShownID() const {
  if (Children.empty()) return -1;
  if (SelNodeNo < 0 || GetChild(static_cast<size_t>(SelNodeNo))) return SelNodeNo;
  const int64_t next = int64_t{SelNodeNo} + 1;
  if (GetChild(static_cast<size_t>(next))) return next;
  return MapInfo.empty() ? -1 : static_cast<int32_t>(MapInfo.begin()->first);
}

CSpatial* CSelNode::GetShownChild() const {
  const int64_t identifier = GetShownID();
  return identifier < 0 ? nullptr : GetChild(static_cast<size_t>(identifier));
}

CSpatial* CSelNode::ActivateChild() {
  const int64_t identifier = GetShownID();
  const bool isNext = identifier > 0 && identifier == int64_t{SelNodeNo} + 1;
  if (!isNext) SelNodeNo = static_cast<int32_t>(identifier);
  CSpatial* shown = GetShownChild();
  const bool othersRest = std::exchange(hidesOthers, false);
  if (othersRest) {
    const CSpatial* last = GetActiveChild();
    for (const CPointer<CSpatial>& child : Children) {  // a host may have set one
      if (child != shown && (child->Active || child == last)) SetActive(*child, false);
    }
    if (shown) SetActive(*shown, true);
  }
  hidesOthers = othersRest || ActivateAll(identifier);
  activeChild = shown;
  hasChosen = true;
  if (!Active && IsHidden()) NoteNewBelow(Parent);  // a host looks at what is hidden
  return shown;
}

// What lies below two identifiers goes by the later one, and has to be looked at again each time: false.
bool CSelNode::ActivateAll(int64_t shown) {
  size_t apart = 0, together = 0;
  for (const auto& [identifier, child] : MapInfo) {
    if (IsChild(child)) apart += SetActive(*child, identifier == shown);
  }
  Walk all(Walk::Shown);
  for (const CPointer<CSpatial>& child : Children) all.Start(child);
  while (CBase* object = all.Next()) together += dynamic_cast<CSpatial*>(object) != nullptr;
  return apart == together;
}

Result CSelNode::ApplyControls(Time time) {
  if (const Result result = ApplyOwnControls(time); result.Failed()) return result;
  CSpatial* shown = ActivateChild();
  if (!shown) return QV_S_OK;
  const Result result = EvaluateScene(*shown, time, this);
  if (result.Ok()) WorldBound = shown->WorldBound;
  return result;
}

Result CSelNode::ComputeBoundingBox() {
  CSpatial* shown = GetShownChild();
  const Result result = shown ? shown->ComputeBoundingBox() : QV_S_OK;
  if (result.Ok()) WorldBound = shown ? shown->WorldBound : CBound();
  return result;
}

Result CSelNode::CollectChildBounds(CBound& bound, bool skipHidden) {
  CSpatial* shown = skipHidden && IsHide ? nullptr : GetShownChild();
  return shown ? shown->CollectChildBounds(bound, skipHidden) : QV_S_FALSE;
}

}  // namespace QV
