#include "engine/data/character/bone_map.h"

#include <utility>

#include "engine/core/spatial/node.h"

namespace QV {

void BoneFinder::FindAgain(CLink<CBase>& bone) {
  if (!bone) return;
  if (root) {
    std::vector<CBase*> found;
    std::exchange(root, nullptr)->FindAllByName(found, {.Class = &CNode::Info});
    for (CBase* node : found) nodes.try_emplace(node->Name, node);
  }
  const auto entry = nodes.find(bone->Name);
  bone = entry == nodes.end() ? nullptr : entry->second;
}

}  // namespace QV
