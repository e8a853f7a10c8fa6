#include "engine/scene/nodes/billboard_node.h"

#include "engine/core/record.h"

namespace QV {

void CBillboardNode::Transfer(Record& record) {
  CNode::Transfer(record);
  record.Level(Info);
}

}  // namespace QV
