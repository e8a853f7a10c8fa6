/*
 * Hangs a particle system on the ball through a link control, gives it a schedule for emission and
 * curves for the look of a spark, and stores an older kind of control with the same schedule in
 * the scene's library. The ball must exist beforehand, or Find throws.
 */
#include "engine/controls/particle/particle_atom_control.h"
#include "engine/controls/particle/particle_control.h"
#include "engine/controls/particle/particle_emit_control.h"
#include "engine/controls/transform/link_control.h"
#include "engine/geometry/particles.h"
#include "samples/scene/building.h"
#include "samples/scene/subjects.h"

namespace QV::Sample {

// The ball trails sparks for most of its flight.
void AddEffects(CNode& scene) {
  auto& sparks = AddChild<CParticles>(scene, u"Sparks");
  AddKey(AddControl<CLinkControl>(sparks).Keys, 0).LinkObject = &Find<CSpatial>(scene, u"Ball");
  Check(sparks.SetSingleGeometryData(MakeObject<CGeometryData>()));
  Check(sparks.SetMaxQuantity(16));

  auto& schedule = AddControl<CParticleEmitControl>(sparks);
  // Times and Emit pair up by position: emission is on from 0 and off from 800.
  schedule.Times = {0, 800};
  schedule.Emit = {{true}, {false}};

  auto& motion = AddControl<CParticleAtomControl>(sparks);
  motion.EmitRate = 0.03f;
  motion.Gravity = 0.1f;
  motion.MinLife = 200;
  motion.MaxLife = 400;
  // The size and color lists follow these fractions of a spark's life by position: at 0.25 it has
  // size 2 and is yellow. All three need equal lengths.
  motion.PosRateKey = {0, 0.25f, 0.5f, 1};
  motion.SizeKey = {{1, 1, 0}, {2, 2, 0}, {1, 1, 0}, {}};
  motion.ColorKey = {CColor::WHITE, {1, 1, 0, 1}, {1, 0, 0, 1}, CColor::CLEAR};

  auto& old = AddToLibrary<CParticleControl>(scene);
  old.Times = schedule.Times;
  old.Emit = schedule.Emit;
}

}  // namespace QV::Sample
