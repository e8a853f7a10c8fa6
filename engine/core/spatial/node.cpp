#include "engine/core/spatial/node.h"

#include <algorithm>
#include <new>
#include <utility>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CNode::TransferFields(Record& record) {
  if (!record.Since(2, 5)) return record.UnknownLayout();
  record.Links(Children);
  record.Value(CustomID);
  record.Value(ReceiveShadow);
  record.Value(CastShadow);
  record.Value(IsBlock);
  record.Value(IsDummy);
  record.Value(ActiveGizmo);
  record.Value(GizmoSize);
}

void CNode::ForEachPart(Parts& parts) {
  CSpatial::ForEachPart(parts);
  parts.Own(Children, Parts::Evaluated);
}

void CNode::DescribeFields(CMemberVisitor& visitor) {
  visitor.Member(u"CustomID", &CustomID);
  visitor.Member(u"ReceiveShadow", &ReceiveShadow);
  visitor.Member(u"CastShadow", &CastShadow);
  visitor.Member(u"IsBlock", &IsBlock);
  visitor.Member(u"IsDummy", &IsDummy);
  visitor.Member(u"ActiveGizmo", &ActiveGizmo);
  visitor.Member(u"GizmoSize", &GizmoSize);
}

// Nodes can share a child, as an assignment leaves them: the first one is its parent, and has it only once.
Result CNode::ResolveReferences(const CLoadContext& context) {
  std::erase_if(Children, [this](const CPointer<CSpatial>& child) {
    if (!child || child->Parent == this) return true;
    if (!child->Parent) child->SetParent(this);
    return false;
  });
  return CSpatial::ResolveReferences(context);
}

void CNode::DropSharedChildren() {
  std::erase_if(Children, [this](const CPointer<CSpatial>& child) { return child->Parent != this; });
}

Result CNode::AddChild(CSpatial* child) {
  return CNode::InsertChild(Children.size(), child);
}

Result CNode::InsertChild(size_t index, CSpatial* child) try {
  if (!child) return QV_S_FALSE;
  if (child->Parent || Admit(child).Failed()) return QV_E_INVALIDARG;
  const CLink<CNode> parent(this);  // from here on the child's link to it takes no memory
  Children.insert(Children.begin() + static_cast<std::ptrdiff_t>(std::min(index, Children.size())), child);
  child->SetParent(this);
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CNode::RemoveChild(CSpatial* child) {
  if (!child) return QV_S_FALSE;
  if (child->Parent != this) return QV_E_INVALIDARG;
  Modified = true;
  child->SetParent(nullptr);
  return std::erase_if(Children, [child](const CPointer<CSpatial>& entry) { return entry == child; })
             ? QV_S_OK
             : QV_S_FALSE;
}

void CNode::RemoveAllChildren() {
  for (const CPointer<CSpatial>& child : Children) {
    if (child && child->Parent == this) child->SetParent(nullptr);  // an assignment may have shared it
  }
  Children.clear();
  Modified = true;
}

CPointer<CSpatial> CNode::ReplaceChild(size_t index, CSpatial* child) {
  if (index >= Children.size() || !child || child->Parent || Admit(child).Failed()) return nullptr;
  CPointer<CSpatial> old = std::exchange(Children[index], child);
  if (old->Parent == this) old->SetParent(nullptr);  // an assignment may have shared it
  child->SetParent(this);
  Modified = true;
  return old;
}

int32_t CNode::IndexOfChild(const CSpatial* child) const {
  const auto entry = std::ranges::find(Children, child, &CPointer<CSpatial>::Get);
  return entry == Children.end() ? -1 : static_cast<int32_t>(entry - Children.begin());
}

Result CNode::CopySubtreeWithMap(PointerMap& map, CPointer<CNode>& copy,
                                 std::optional<int32_t> customID) const {
  Result result = QV_S_OK;
  std::vector<std::pair<const CSpatial*, CPointer<CBase>>> made;
  CSpatial* top = nullptr;
  try {
    const CopyOf copyOf = [&](const CSpatial* source, bool always) -> CSpatial* {
      const auto* node = dynamic_cast<const CNode*>(source);
      if (!source || (!always && node && customID && node->CustomID != *customID)) return nullptr;
      if (const auto known = map.find(source); known != map.end())
        return static_cast<CSpatial*>(known->second);
      CPointer<CBase> object;
      if (result.Ok()) result = source->CreateCopy(object);
      if (!object) return nullptr;
      made.emplace_back(source, object);
      map.emplace(source, object);
      return static_cast<CSpatial*>(object.Get());
    };
    top = copyOf(this, true);
    for (size_t i = 0; i < made.size(); ++i) {
      if (const auto* node = dynamic_cast<const CNode*>(made[i].first))
        static_cast<CNode&>(*made[i].second).CopyChildren(*node, copyOf);
    }
  } catch (const std::bad_alloc&) {
    result = QV_E_OUTOFMEMORY;
  }
  if (result.Ok()) copy = static_cast<CNode*>(top);
  else
    for (const auto& [source, unused] : made) map.erase(source);
  return result;
}

// The copy of a shared child has the copy of its parent for its own, where that is copied too.
void CNode::CopyChildren(const CNode& source, const CopyOf& copyOf) {
  for (const CSpatial* child : source.Children) {
    CSpatial* copy = copyOf(child, false);
    if (!copy || ThrowLostMemory(Admit(copy)).Failed()) continue;
    Children.emplace_back(copy);
    Modified = true;
    if (!copy->Parent || child->Parent == &source) copy->SetParent(this);
  }
}

Result CNode::CopySubtree(CPointer<CNode>& copy, std::optional<int32_t> customID) const {
  PointerMap map;
  return CopySubtreeWithMap(map, copy, customID);
}

Result CNode::CollectObjects(std::vector<CSpatial*>& objects) try {
  objects.push_back(this);
  for (const CPointer<CSpatial>& child : Children) {
    if (const Result result = child->CollectObjects(objects); result.Failed()) return result;
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

void CNode::ListDataControlled(DataCollector& collector) {
  CSpatial::ListDataControlled(collector);
  collector.EnterAll(Children);
}

Result CNode::ComputeBoundingBox() {
  WorldBound.SetEmpty();
  for (const CPointer<CSpatial>& child : Children) {
    if (const Result result = child->ComputeBoundingBox(); result.Failed()) return result;
    WorldBound.Merge(child->WorldBound);
  }
  return QV_S_OK;
}

Result CNode::CollectChildBounds(CBound& bound, bool skipHidden) {
  if (skipHidden && IsHide) return QV_S_FALSE;
  Result result = QV_S_FALSE;
  for (const CPointer<CSpatial>& child : Children) {
    CBound childBound;
    const Result filled = child->CollectChildBounds(childBound, skipHidden);
    if (filled.Failed()) return filled;
    if (filled == QV_S_FALSE) continue;
    bound.Merge(childBound);
    result = QV_S_OK;
  }
  return result;
}

void CNode::FindAllByNameWithCustomID(std::vector<CBase*>& found, int32_t customID, const Search& search) {
  const size_t first = found.size();
  FindAllByName(found, search);
  const auto isOther = [customID](CBase* object) {
    const auto* node = dynamic_cast<const CNode*>(object);
    return node && node->CustomID != customID;
  };
  found.erase(std::remove_if(found.begin() + static_cast<std::ptrdiff_t>(first), found.end(), isOther),
              found.end());
}

CBase* CNode::FindByNameWithCustomID(int32_t customID, const Search& search) {
  std::vector<CBase*> found;
  FindAllByNameWithCustomID(found, customID, search);
  return found.empty() ? nullptr : found.front();
}

}  // namespace QV
