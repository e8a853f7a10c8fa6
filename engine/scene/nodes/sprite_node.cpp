#include "engine/scene/nodes/sprite_node.h"

#include <algorithm>
#include <new>
#include <set>
#include <utility>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CSpriteNode::TransferFields(Record& record) {
  record.Value(AttachingSubPivotID);
  record.Link(PivotNode);
  record.Link(SubPivotHolder);
  record.Link(SpriteSelector);
  record.Entries(SubPivots, 12, [&record](uint32_t& number, CPointer<CSpatial>& node) {
    record.Value(number);
    record.Link(node);
  });
  record.Links(Elements);
}

void CSpriteNode::ForEachPart(Parts& parts) {
  CNode::ForEachPart(parts);
  parts.Own(PivotNode, Parts::Evaluated);
  parts.Own(SubPivotHolder, Parts::Evaluated);
  parts.Own(SpriteSelector, Parts::Evaluated);
  parts.Each(SubPivots, [&parts](auto& entry) { parts.Own(entry.second, Parts::Evaluated); });
  parts.Own(Elements, Parts::Evaluated);
  parts.Owner(PreviousSprite);
}

void CSpriteNode::EnumerateSubObjects(CSubObjectVisitor& visitor) {
  visitor.Visit(PivotNode, true);
  visitor.OpenLevel();
  visitor.Visit(SubPivotHolder, true);
  visitor.OpenLevel();
  visitor.Visit(SpriteSelector, true);
  std::set<uint32_t> named;
  for (const CPointer<CSpatial>& child : Children) {
    const auto* sprite = dynamic_cast<CSpriteNode*>(child.Get());
    if (sprite) named.insert(sprite->AttachingSubPivotID);
    visitor.Visit(sprite ? GetSubPivot(sprite->AttachingSubPivotID) : nullptr, true);
    visitor.OpenLevel();
    visitor.Visit(child, true);
    visitor.CloseLevel();
  }
  for (const auto& [number, node] : SubPivots) {
    if (!named.contains(number)) visitor.Visit(node, true);
  }
  visitor.CloseLevel();
  visitor.CloseLevel();
  for (const CPointer<CSpatial>& element : Elements) visitor.Visit(element, true);
  PartEnumerator enumerator(visitor);
  CSpatial::ForEachPart(enumerator);
}

void CSpriteNode::DescribeFields(CMemberVisitor& visitor) {
  visitor.ObjectMember(u"Previous Sprite", PreviousSprite);
  visitor.Member(u"Attaching Sub-Pivot ID", &AttachingSubPivotID);
}

Result CSpriteNode::ResolveReferences(const CLoadContext& context) {
  const Result result = CNode::ResolveReferences(context);
  DropSharedChildren();
  Attach();
  return result;
}

CSpatial* CSpriteNode::GetSubPivot(uint32_t number) const {
  const auto entry = SubPivots.find(number);
  return entry == SubPivots.end() ? nullptr : entry->second.Get();
}

// A part that has a parent elsewhere stays there, so that no object comes to hang below itself.
void CSpriteNode::Attach() {
  const auto hang = [](auto& part, CSpatial* parent) {
    if (part && part->Parent && part->Parent != parent) part = nullptr;
    if (part) part->SetParent(parent);
    return part ? part.Get() : parent;
  };
  CSpatial* holder = hang(SubPivotHolder, hang(PivotNode, this));
  hang(SpriteSelector, holder);
  for (auto& [number, node] : SubPivots) hang(node, holder);
  std::set<const CSpatial*> listed;  // a file can have an element several times
  for (CPointer<CSpatial>& element : Elements) {
    if (!listed.insert(element).second) element = nullptr;
    hang(element, this);
  }
  for (const CPointer<CSpatial>& child : Children) {
    auto* sprite = dynamic_cast<CSpriteNode*>(child.Get());
    if (!sprite) continue;
    sprite->AttachToSubPivot(GetSubPivot(sprite->AttachingSubPivotID), this, sprite->AttachingSubPivotID);
  }
}

void CSpriteNode::Detach() {
  for (const CPointer<CSpatial>& child : Children) {
    auto* sprite = dynamic_cast<CSpriteNode*>(child.Get());
    if (sprite && sprite->PreviousSprite == this)
      sprite->AttachToSubPivot(nullptr, nullptr, sprite->AttachingSubPivotID);
  }
  static_cast<void>(VisitParts([](CSpatial& part) {
    part.SetParent(nullptr);
    return QV_S_OK;
  }));
}

template <typename Visit>
Result CSpriteNode::VisitParts(Visit visit) const {
  Result result = QV_S_OK;
  const auto show = [&](CSpatial* part) {
    if (part && result.Ok()) result = visit(*part);
  };
  for (const CPointer<CSpatial>& element : Elements) show(element);
  show(PivotNode);
  show(SubPivotHolder);
  show(SpriteSelector);
  for (const auto& [number, node] : SubPivots) show(node);
  return result.Failed() ? result : QV_S_OK;
}

Result CSpriteNode::AssignTo(CBase* target, ReleaseList& released) try {
  if (target == this) return QV_S_OK;
  auto* sprite = dynamic_cast<CSpriteNode*>(target);
  if (!sprite || HasBelow(sprite)) return Stored::AssignTo(target, released);  // which refuses it
  const uint32_t subPivot = sprite->PreviousSprite ? sprite->AttachingSubPivotID : AttachingSubPivotID;
  sprite->Detach();
  if (const Result result = Stored::AssignTo(target, released); result.Failed()) return result;
  sprite->AttachingSubPivotID = subPivot;  // where it is, if it is anywhere
  Detach();
  sprite->Attach();
  PivotNode = nullptr;
  SubPivotHolder = nullptr;
  SpriteSelector = nullptr;
  SubPivots.clear();
  Elements.clear();
  Children.clear();
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CSpriteNode::CopyChildren(const CNode& source, const CopyOf& copyOf) {
  CNode::CopyChildren(source, copyOf);
  const auto& sprite = static_cast<const CSpriteNode&>(source);
  const auto take = [&]<typename T>(CPointer<T>& own, const CPointer<T>& part) {
    static_cast<void>(ThrowLostMemory(SetPart(own, static_cast<T*>(copyOf(part, true)))));
  };
  take(PivotNode, sprite.PivotNode);
  take(SubPivotHolder, sprite.SubPivotHolder);
  take(SpriteSelector, sprite.SpriteSelector);
  for (const auto& [number, node] : sprite.SubPivots) take(SubPivots[number], node);
  for (const CPointer<CSpatial>& element : sprite.Elements) {
    if (copyOf(element, false)) take(Elements.emplace_back(), element);
  }
  Attach();
}

Result CSpriteNode::CreatePivotNodes() try {
  auto pivot = MakeObject<CNode>(), holder = MakeObject<CNode>();
  auto selector = MakeObject<CSelNode>();
  Detach();
  Result result = SetPart(PivotNode, pivot);
  if (result.Ok()) result = SetPart(SubPivotHolder, holder);
  if (result.Ok()) result = SetPart(SpriteSelector, selector);
  Attach();
  return result;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CSpriteNode::AttachToSubPivot(CSpatial* subPivot, CSpriteNode* previous, uint32_t number) {
  SetParent(subPivot);
  PreviousSprite = CLink<CSpriteNode>(previous);
  AttachingSubPivotID = number;
}

Result CSpriteNode::AddChildSprite(CSpriteNode* sprite, uint32_t subPivot) {
  return InsertChildSprite(Children.size(), sprite, subPivot);
}

Result CSpriteNode::InsertChildSprite(size_t index, CSpriteNode* sprite, uint32_t subPivot) try {
  if (!sprite) return QV_S_FALSE;
  if (sprite->Parent || sprite->PreviousSprite) return QV_E_BADFORMAT;
  CSpatial* place = GetSubPivot(subPivot);
  if (!place || Admit(sprite).Failed()) return QV_E_INVALIDARG;
  const CLink<CSpatial> parent(place), previous(this);  // from here on its links to them take no memory
  Children.insert(Children.begin() + static_cast<std::ptrdiff_t>(std::min(index, Children.size())), sprite);
  sprite->AttachToSubPivot(place, this, subPivot);
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CSpriteNode::RemoveChild(CSpatial* child) {
  if (!child) return QV_S_FALSE;
  auto* sprite = dynamic_cast<CSpriteNode*>(child);
  if (!sprite || sprite->PreviousSprite != this) return QV_E_BADFORMAT;
  if (sprite->Parent != GetSubPivot(sprite->AttachingSubPivotID)) return QV_E_BADFORMAT;
  Modified = true;
  sprite->AttachToSubPivot(nullptr, nullptr, 0);
  return std::erase(Children, child) ? QV_S_OK : QV_S_FALSE;
}

void CSpriteNode::RemoveAllChildren() {
  for (const CPointer<CSpatial>& child : Children) {
    if (auto* sprite = dynamic_cast<CSpriteNode*>(child.Get())) sprite->AttachToSubPivot(nullptr, nullptr, 0);
  }
  CNode::RemoveAllChildren();
}

CPointer<CSpatial> CSpriteNode::ReplaceChild(size_t index, CSpatial* child) {
  auto* sprite = dynamic_cast<CSpriteNode*>(child);
  if (index >= Children.size() || !sprite || sprite->Parent || sprite->PreviousSprite) return nullptr;
  if (Admit(sprite).Failed()) return nullptr;
  CPointer<CSpatial> old = std::exchange(Children[index], child);
  uint32_t number = 0;
  if (auto* oldSprite = dynamic_cast<CSpriteNode*>(old.Get())) {
    number = oldSprite->AttachingSubPivotID;
    oldSprite->AttachToSubPivot(nullptr, nullptr, 0);
  }
  sprite->AttachToSubPivot(GetSubPivot(number), this, number);
  Modified = true;
  return old;
}

Result CSpriteNode::AddElement(CSpatial* object) try {
  if (!object) return QV_S_FALSE;
  if (object->Parent || Admit(object).Failed()) return QV_E_INVALIDARG;
  const CLink<CSpatial> parent(this);
  Elements.emplace_back(object);
  object->SetParent(this);
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CSpriteNode::RemoveElement(CSpatial* object) {
  if (!object) return QV_S_FALSE;
  if (object->Parent != this) return QV_E_INVALIDARG;
  const auto entry = std::ranges::find(Elements, object, &CPointer<CSpatial>::Get);
  if (entry == Elements.end()) return QV_S_FALSE;
  Modified = true;
  object->SetParent(nullptr);
  Elements.erase(entry);
  return QV_S_OK;
}

Result CSpriteNode::CollectObjects(std::vector<CSpatial*>& objects) try {
  objects.push_back(this);
  const auto collect = [&objects](CSpatial& part) { return part.CollectObjects(objects); };
  if (const Result result = VisitParts(collect); result.Failed()) return result;
  for (const CPointer<CSpatial>& child : Children) {
    if (const Result result = collect(*child); result.Failed()) return result;
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CSpriteNode::ListDataControlled(DataCollector& collector) {
  CNode::ListDataControlled(collector);
  static_cast<void>(VisitParts([&collector](CSpatial& part) {
    collector.Enter(&part);
    return QV_S_OK;
  }));
}

Result CSpriteNode::ComputeBoundingBox() {
  if (const Result result = CNode::ComputeBoundingBox(); result.Failed()) return result;
  return VisitParts([this](CSpatial& part) {
    const Result result = part.ComputeBoundingBox();
    if (result.Ok()) WorldBound.Merge(part.WorldBound);
    return result;
  });
}

Result CSpriteNode::CollectChildBounds(CBound& bound, bool skipHidden) {
  if (skipHidden && IsHide) return QV_S_FALSE;
  Result filled = CNode::CollectChildBounds(bound, skipHidden);
  if (filled.Failed()) return filled;
  const Result result = VisitParts([&](CSpatial& part) {
    CBound partBound;
    const Result partFilled = part.CollectChildBounds(partBound, skipHidden);
    if (partFilled == QV_S_OK) {
      bound.Merge(partBound);
      filled = QV_S_OK;
    }
    return partFilled;
  });
  return result.Failed() ? result : filled;
}

}  // namespace QV
