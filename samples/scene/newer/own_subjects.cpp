#include "engine/controls/node/post_effect_control.h"
#include "engine/controls/transform/spring_control.h"
#include "engine/controls/transform/spring_state_controls.h"
#include "engine/core/spatial/bounding_box.h"
#include "engine/geometry/height_map.h"
#include "engine/scene/environment/post_effect.h"
#include "engine/scene/environment/terrain.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

// The heights of a whole map take a megabyte: this one waits for them.
void AddHeightMap(CNode& scene) {
  auto& map = Put<CHeightMap>(Find<CTerrain>(scene, u"Ground").PrimaryObject);
  map.HeightScale = 50;
  map.MapOffset = {-12800, -12800, 0};
}

void AnimateVignette(CNode& scene) {
  auto& keys = AddControl<CPostEffectControl>(Find<CPostEffect>(scene, u"Vignette")).Rows.emplace_back().Keys;
  AddKey(keys, 0).afData = {1, 1, 1, 1};
  AddKey(keys, END).afData = {0.5f, 0.5f, 0.5f, 1};
}

// The body takes its bound from a box at each bone.
void BoundBody(CNode& scene) {
  for (const auto* name : {u"Hip", u"Spine", u"Head"}) {
    auto& following = Find<CTriMesh>(scene, u"Body").TransformBy.emplace_back();
    Put<CBoundingBox>(following.Box).SetCorners({0, -1, -1}, {2, 1, 1});
    following.TransformBy = &Find<CNode>(scene, name);
  }
}

// It swings from the jump on.
void SwitchTail(CNode& scene) {
  auto& clips = AddControl<CSpringStateClipControl>(Find<CSpringData>(scene, u"Tail"));
  auto& keys = AddClip<CSpringStateKeyControl>(clips, 0).WeightKeys;
  AddKey(keys, 0).On = false;
  AddKey(keys, 600).TransitionRange = 400;
}

}  // namespace

void AddOwnSubjects(CNode& scene, CStream& content) {
  for (const auto add : {AddHeightMap, AnimateVignette, BoundBody, SwitchTail, AddFace, AddFigureRig,
                         AddPhysics, AddCharacterRecords})
    add(scene);
  AddProjectRecords(scene, content);
}

}  // namespace QV::Sample
