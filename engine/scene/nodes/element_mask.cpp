#include "engine/scene/nodes/element_mask.h"

#include <string>

#include "base/text.h"
#include "engine/core/member_visitor.h"
#include "engine/core/name_finder.h"
#include "engine/core/parts.h"
#include "engine/core/record.h"

namespace QV {

void CElementMask::TransferFields(Record& record) {
  record.Entries(Value, 12, [&record](uint32_t& key, CLink<CNode>& node) {
    record.Value(key);
    record.Link(node);
  });
}

void CElementMask::ForEachPart(Parts& parts) {
  CNode::ForEachPart(parts);
  for (auto& [key, node] : Value) parts.Refer(node);
}

void CElementMask::DescribeFields(CMemberVisitor& visitor) {
  for (const auto& [key, node] : Value) {
    visitor.TextMember(u"Key", NumberToWideString(key));
    visitor.ObjectMember(u"Value", node);
  }
}

CBase* CElementMask::Duplicate() const {
  auto* copy = new CElementMask(*this);
  copy->Children.clear();
  return copy;
}

// Somebody else may have had a child cloned, which then must not name this mask as its parent.
void CElementMask::FinishClone(const CBase& source, const PointerMap& map) {
  CNode::FinishClone(source, map);
  for (const CPointer<CSpatial>& child : static_cast<const CElementMask&>(source).Children) {
    const auto copy = map.find(child);
    if (copy == map.end()) continue;
    auto& orphan = static_cast<CSpatial&>(*copy->second);
    if (orphan.Parent == this) orphan.SetParent(nullptr);
  }
}

Result CElementMask::ResolveOwnNames(NameFinder& finder) {
  for (auto& [key, node] : Value) finder.FindAgain(node);
  return CNode::ResolveOwnNames(finder);
}

}  // namespace QV
