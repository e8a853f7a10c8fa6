#include "samples/scene/sample_scene.h"

#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {

CPointer<CNode> MakeSharedScene() {
  const auto scene = MakeObject<CNode>();
  Place(*scene, u"Scene");
  for (const auto add : {AddProps, AddCharacter, AddStage, AddFigure, AddEffects, AddTrees}) add(*scene);
  return scene;
}

void FillContent(CStream& content) {
  const CPointer<CNode> scene = MakeSharedScene();
  AddRecords(*scene, content);
  AddOwnSubjects(*scene, content);
  Check(content.AddRoot(scene));
}

}  // namespace QV::Sample
