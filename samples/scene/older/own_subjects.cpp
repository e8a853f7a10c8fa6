#include "engine/controls/material/material_attribute_control.h"
#include "engine/controls/particle/particle_emit_control.h"
#include "engine/geometry/particles.h"
#include "engine/scene/environment/terrain.h"
#include "engine/scene/materials/standard_material.h"
#include "plugins/repacker2/classes/clip_controls.h"
#include "plugins/repacker2/classes/height_map.h"
#include "plugins/repacker2/classes/quad_tree.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {
namespace {

template <typename T, typename Sequence>
T& AddEntry(Sequence& sequence, Time start) {
  sequence.RangeTime.push_back(start);
  sequence.Entries.emplace_back().ClipID = static_cast<int32_t>(sequence.Sources.size());
  T& source = Append<T>(sequence.Sources);
  Check(source.SetTarget(sequence.Object));
  return source;
}

void AddOldGround(CNode& scene) {
  auto& map = Put<Older::CHeightMap>(Find<CTerrain>(scene, u"Ground").PrimaryObject);
  Put<CHeightData>(Put<CQuadTree>(map.Child).Children[0]);
}

void MistGlass(CNode& scene) {
  auto& clips = AddControl<CMaterialClipControl>(Find<CStandardMaterial>(scene, u"Glass"));
  auto& mist = AddEntry<CMaterialAttributeControl>(clips, 0);
  AddKey(mist.SelfKeys, 0).Opacity = 0.25f;
  AddKey(mist.SelfKeys, END).Opacity = 1;
}

// A clone would share the clip's source, which acts on the original: the smoke is not for cloning.
void AddSmoke(CNode& scene) {
  auto& smoke = AddChild<CParticles>(scene, u"Smoke");
  Check(smoke.SetSingleGeometryData(MakeObject<CGeometryData>()));
  Check(smoke.SetMaxQuantity(4));
  auto& puff = AddEntry<CParticleEmitControl>(AddControl<CParticleClipControl>(smoke), 100);
  puff.Times = {0, MIDDLE, END};
  puff.Emit = {{true}, {false}, {false}};
}

}  // namespace

void AddOwnSubjects(CNode& scene, CStream&) {
  AddOldGround(scene);
  MistGlass(scene);
  AddSmoke(scene);
}

}  // namespace QV::Sample
