#pragma once

#include <vector>

#include "engine/core/spatial/spatial.h"

namespace QV {

class CSelNode;

// Brings an object and all below it to a time: the transforms, then the data that controls give, each after
// what it depends on, and then the bounds. It ends at the first failure. A selector that asks for its child
// names itself, so that no link leads back to it.
Result EvaluateScene(CSpatial& root, Time time, const CSelNode* asking = nullptr);

// The order in which EvaluateScene takes the objects. A host can keep it from frame to frame, as long as no
// object or control comes or goes, and none comes to follow another object than before.
class SceneOrder {
 public:
  Result Find(CSpatial& root, Time time);
  Result Evaluate(Time time, const CSelNode* asking = nullptr) const;

 private:
  class Selections;

  Result UpdateTransforms(Time time) const;

  CSpatial* root = nullptr;
  std::vector<CSpatial*> placed;
  std::vector<CTamor*> dataControlled;
};

}  // namespace QV
