/*
 * Checks that the particle emit controls write their old stored layouts and still drive a particle
 * system once they are loaded again. One set of times and on/off values goes into two classes, and
 * each is saved and compared with the expected bytes. Then a loaded schedule and a loaded atom
 * control run together in one system.
 */
#include <gtest/gtest.h>

#include "engine/controls/particle/particle_atom_control.h"
#include "engine/controls/particle/particle_classes.h"
#include "engine/controls/particle/particle_control.h"
#include "tests/engine/controls/data/stored_controls.h"
#include "tests/engine/controls/particle/particle_system.h"

namespace QV::Testing {
namespace {

TEST(OlderParticleControls, WriteTheirOldLayoutsAndEvaluateAfterALoad) {
  RegisterParticleControlClasses();
  const auto schedule = MakeObject<CParticleEmitControl>();
  const auto container = MakeObject<CParticleControl>();
  schedule->Times = container->Times = {0.5f, 10.25f};
  schedule->Emit = container->Emit = {{true}, {false}};
  const Bytes lists = (ByteWriter() << 2 << 0.5f << 10.25f << 2 << true << false).bytes;
  EXPECT_TRUE(SavesAs(schedule, Pack(2, 0, 2, 0, lists)));
  EXPECT_TRUE(SavesAs(container, Pack(lists)));
  EXPECT_EQ(SaveAndLoad(container.Get())->Times, container->Times);

  const auto dynamics = MakeObject<CParticleAtomControl>();
  dynamics->EmitRate = 4;
  const auto system = MakeSystem(50, {SaveAndLoad(schedule.Get()), SaveAndLoad(dynamics.Get())});
  // Nothing lives at 0.25, before the key at 0.5 turns emission on.
  for (const auto& [time, alive] : {std::pair(0.25f, 0), {2.75f, 10}, {10.25f, 10}}) {
    ASSERT_EQ(system->ApplyControls(time), QV_S_OK);
    EXPECT_EQ(system->LiveQuantity, alive) << time;
  }
}

}  // namespace
}  // namespace QV::Testing
