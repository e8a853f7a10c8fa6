#pragma once

#include "engine/core/spatial/node.h"

namespace QV {

// A node that the host turns to the camera, with all that is below it.
class CBillboardNode : public Stored<CBillboardNode, CNode, "CBillboardNode", 2, 0> {
 public:
  void TransferFields(Record&) override {}
};

}  // namespace QV
