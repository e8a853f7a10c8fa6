#include "engine/scene/nodes/node_lite.h"

#include <new>

#include "engine/core/animation/data_collector.h"
#include "engine/core/member_visitor.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CNodeLite::TransferFields(Record& record) {
  record.Links(Children);
}

void CNodeLite::ForEachPart(Parts& parts) {
  CTamor::ForEachPart(parts);
  parts.Own(Children, Parts::Evaluated);
  parts.Owner(Parent);
}

void CNodeLite::DescribeFields(CMemberVisitor& visitor) {
  visitor.ObjectMember(u"Parent", Parent);
}

// A file can name a child twice, or give it to two nodes: it stays with the first.
Result CNodeLite::ResolveReferences(const CLoadContext& context) {
  std::erase_if(Children, [this](const CPointer<CNodeLite>& child) {
    if (!child || child->Parent) return true;
    child->Parent = CLink<CNodeLite>(this);
    return false;
  });
  return CTamor::ResolveReferences(context);
}

Result CNodeLite::AddChild(CNodeLite* child) try {
  if (!child) return QV_S_FALSE;
  if (child->Parent || Admit(child).Failed()) return QV_E_INVALIDARG;
  const CLink<CNodeLite> parent(this);
  Children.emplace_back(child);
  child->Parent = parent;
  Modified = true;
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CNodeLite::RemoveChild(CNodeLite* child) {
  if (!child) return QV_S_FALSE;
  if (child->Parent != this) return QV_E_INVALIDARG;
  Modified = true;
  child->Parent = CLink<CNodeLite>();
  return std::erase_if(Children, [child](const CPointer<CNodeLite>& entry) { return entry == child; })
             ? QV_S_OK
             : QV_S_FALSE;
}

void CNodeLite::GiveChildrenTo(CNodeLite* parent) {
  for (const CPointer<CNodeLite>& child : Children) {
    if (child && child->Parent == this) child->Parent = CLink<CNodeLite>(parent);
  }
}

Result CNodeLite::CopySubtreeWithMap(PointerMap& map, CPointer<CNodeLite>& copy) const try {
  struct Task {
    const CNodeLite* source;
    CNodeLite* parent;  // of the copy
  };
  std::vector<Task> tasks{{this, nullptr}};
  for (size_t i = 0; i < tasks.size(); ++i) {
    const auto [source, parent] = tasks[i];
    CPointer<CBase> made;
    if (const auto known = map.find(source); known != map.end()) {
      made = known->second;
    } else if (const Result result = source->CreateCopy(made); result.Ok()) {
      map.emplace(source, made);
      for (CNodeLite* child : source->Children) tasks.push_back({child, static_cast<CNodeLite*>(made.Get())});
    } else if (parent && result != QV_E_OUTOFMEMORY) {
      continue;  // the copy does without this child
    } else {
      return result;
    }
    auto* node = static_cast<CNodeLite*>(made.Get());
    if (!parent) copy = node;
    else if (const Result result = parent->AddChild(node); result.Failed()) return result;
  }
  return QV_S_OK;
} catch (const std::bad_alloc&) {
  return QV_E_OUTOFMEMORY;
}

Result CNodeLite::CopySubtree(CPointer<CNodeLite>& copy) const {
  PointerMap map;
  return CopySubtreeWithMap(map, copy);
}

void CNodeLite::ListDataControlled(DataCollector& collector) {
  CTamor::ListDataControlled(collector);
  collector.EnterAll(Children);
}

Result CNodeLite::AssignTo(CBase* target, ReleaseList& released) {
  if (target == this) return QV_S_OK;
  auto* node = dynamic_cast<CNodeLite*>(target);
  if (const Result result = Stored::AssignTo(target, released); result.Failed()) return result;
  GiveChildrenTo(node);
  Children.clear();
  return QV_S_OK;
}

}  // namespace QV
