#pragma once

#include <set>
#include <vector>

#include "engine/core/spatial/spatial.h"

namespace QV {

class CSelNode;

// Brings an object and all below it to a time. First the selectors choose what they show. Then everything
// shown gets its transforms, then the data that controls give, each after what it depends on, and then the
// bounds. What fails stands still, and the first failure is answered in the end. A selector that asks for its
// child names itself, so that no link leads back to it.
Result EvaluateScene(CSpatial& root, Time time, const CSelNode* asking = nullptr);

// The order in which EvaluateScene takes the objects. A host can keep it from frame to frame, as long as no
// object or control comes or goes, and none comes to follow another object than before: else the follower may
// lag a frame behind. Playing alone can do that, where a link control reaches a key for another object.
// Selectors may go on to other children.
class SceneOrder {
 public:
  SceneOrder() = default;
  Result Find(CSpatial& root, Time time);
  Result Evaluate(Time time);

 private:
  friend Result EvaluateScene(CSpatial& root, Time time, const CSelNode* asking);

  struct Choice {
    CSelNode* selector;
    CSpatial* shown = nullptr;  // by now, null for nothing
  };

  SceneOrder(CSpatial& root, const CSelNode* asking) : root(&root), asking(asking) {}

  Result Arrange(Time time, size_t chosen, Result& failure);
  Result Add(CSpatial& top, std::set<CTamor*>& known);
  static void Choose(Choice& choice, Time time, Result& failure);
  Result ApplyData(CTamor& object, Time time);

  CSpatial* root = nullptr;
  const CSelNode* asking = nullptr;
  bool isArranged = false;
  std::vector<Choice> choices;  // those of outer selectors first
  std::vector<CSpatial*> placed;
  std::vector<CTamor*> dataControlled;
};

}  // namespace QV
