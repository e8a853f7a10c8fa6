/*
 * Tests the controls that drive a particle system: a schedule that switches emission on and off,
 * and a control that emits, moves, colors and ages the particles. Stored bytes of current and
 * older layouts are loaded first, then controls attached to a system are applied at chosen times
 * and the system's particles, positions and live count are read back. Applying a control changes
 * state that the next call builds on, such as the last time and the fraction of a particle still
 * due, so the order of the times within a test matters.
 */
#include <gtest/gtest.h>

#include <array>
#include <limits>
#include <set>

#include "engine/controls/particle/particle_atom_control.h"
#include "engine/controls/particle/particle_control.h"
#include "engine/controls/particle/particle_emit_control.h"
#include "tests/engine/controls/data/stored_controls.h"
#include "tests/engine/controls/particle/particle_system.h"
#include "tests/engine/core/copies.h"
#include "tests/engine/data/golden_records.h"

namespace QV::Testing {
namespace {

using Vector = CVector3<float>;
using enum ERepeatType;

// Compares by distance, so rounding in the rotations and square roots is tolerated; a NaN distance
// fails, because no comparison with it holds.
void ExpectAt(const Vector& actual, const Vector& expected) {
  EXPECT_LT((actual - expected).Length(), 1e-4f) << actual.x << ' ' << actual.y << ' ' << actual.z;
}

std::vector<bool> FlagsOf(const CEmitSchedule& schedule) {
  std::vector<bool> flags;
  for (const CEmitSchedule::Flag& flag : schedule.Emit) flags.push_back(flag.On);
  return flags;
}

CPointer<CParticleEmitControl> MakeSchedule(Time on, Time off) {
  const auto control = MakeObject<CParticleEmitControl>();
  control->Times = {on, off};
  control->Emit = {{true}, {false}};
  return control;
}

// Equal bounds give each particle the same life, which keeps the live counts predictable.
CPointer<CParticleAtomControl> MakeDynamics(float rate, float life) {
  const auto control = MakeObject<CParticleAtomControl>();
  control->EmitRate = rate;
  control->MinLife = control->MaxLife = life;
  return control;
}

// Advances the system as well as reading it, so two calls with different times are not
// interchangeable.
int32_t AliveAt(CParticles& system, Time time) {
  EXPECT_EQ(system.ApplyControls(time), QV_S_OK);
  return system.LiveQuantity;
}

TEST(ParticleControls, TakeNothingButAParticleSystem) {
  const auto node = MakeObject<CNode>();
  for (const CPointer<CControl>& control : {CPointer<CControl>(MakeSchedule(0, 1)), {MakeDynamics(1, 1)}}) {
    EXPECT_EQ(node->AddControl(control), QV_E_INVALIDARG);
    EXPECT_EQ(control->SetTarget(nullptr), QV_S_FALSE);
    // Writing Object directly goes around the check that made AddControl refuse the node, so
    // ApplyControls has to check the target's type again.
    control->Object = node;  // as a file can have it
    EXPECT_EQ(control->ApplyControls(5), QV_E_INVALIDARG);
    // Being inactive is decided before the target is looked at, so the wrong target no longer
    // gives an error.
    control->Active = false;
    EXPECT_EQ(control->ApplyControls(5), QV_S_FALSE);
  }
  EXPECT_EQ(MakeSystem(1, {MakeObject<CParticleControl>()})->ApplyControls(5), QV_E_NOTSUPPORTED);
}

TEST(ParticleControl, LoadsEveryLayout) {
  const Bytes fields = Floats(1, 41);
  const auto now = LoadAndCompare<CParticleControl>(
      ByteWriter() << Pack(2, 0, 2, 2, fields, 3, 0, 5, 1001, 3, true, false, true));
  ASSERT_TRUE(now);
  EXPECT_EQ(now->EmitterSize, (Vector{13, 14, 15}));
  EXPECT_EQ(now->Size2, (Vector{19, 20, 21}));
  EXPECT_EQ(now->Color2, (CColor{26, 27, 28, 29}));
  EXPECT_EQ(now->MinSpeed, (Vector{33, 34, 35}));
  EXPECT_EQ(now->MinLife, 37);
  EXPECT_EQ(now->DirRandomness, 41);
  now->Frequency = 2;
  // Dividing by the frequency of 2 rounds halves up: 5 becomes 2.5 and then 3, 1001 becomes 500.5
  // and then 501. The end time below is still 501, so the frequency is not applied a second time.
  now->ApplyFrequencyToTimes();
  EXPECT_EQ(now->Times, (std::vector<Time>{0, 3, 501}));
  EXPECT_EQ(now->GetScaledEndTime(), 501);

  // Builds the base record of an old control, whose 99.5 and 700 become the on and off times. With
  // clamping both are kept; a wrapping or cycling control gets the on time alone and so never
  // switches off.
  const auto oldControl = [](ERepeatType repeat) {
    return Pack(2, 1, NOWHERE, NOWHERE, NOWHERE, 2, 0, repeat, 99.5f, 700.f, 3.f, 1.f, true, 0, 0, 2, 0, 2,
                0);
  };
  const struct {
    Bytes levels;
    std::vector<Time> times;
    std::vector<bool> flags;
  } cases[] = {
      {Pack(DataLevels(), 2, 0, 2, 1, fields, 2, -2.5f, 2.5f, 2, uint8_t{7}, false), {-3, 3}, {true, false}},
      {Pack(oldControl(RT_CLAMP), 2, 0, fields), {100, 700}, {true, false}},
      {Pack(oldControl(RT_WRAP), 2, 0, fields), {100}, {true}},
      {Pack(oldControl(RT_CYCLE), 1, 0, 77, fields), {100}, {true}}};
  for (const auto& [levels, times, flags] : cases) {
    const auto control = LoadControl<CParticleControl>(levels);
    ASSERT_TRUE(control);
    EXPECT_EQ(control->DirRandomness, 41);
    EXPECT_EQ(control->Times, times);
    EXPECT_EQ(FlagsOf(*control), flags);
    EXPECT_EQ(control->Repeat, RT_CLAMP);
    EXPECT_EQ(control->Weight, 1);
  }
}

TEST(ParticleEmitControl, LoadsEveryLayout) {
  EXPECT_TRUE(
      LoadAndCompare<CParticleEmitControl>(ByteWriter() << Pack(2, 0, 2, 1, 2, 0, 9, 2, true, false)));
  const auto load = [](const Bytes& level) {
    return LoadControl<CParticleEmitControl>(Pack(DataLevels(), 2, 0, level));
  };
  // The times 0.4 and 1.5 round to 0 and 2. With one flag for two times, the second time is kept
  // without a flag.
  const auto old = load(Pack(2, 0, 2, 0.4f, 1.5f, 1, true));
  ASSERT_TRUE(old);
  EXPECT_TRUE(
      Outline::Of(*old).starts_with("CParticleEmitControl Member{LastIndex=0 LastCtrlTime=0ms #0{Times=0ms "
                                    "Emit=yes} #1{Times=2ms}} CControl"));
  // Empty lists under a higher minor number than the current 1 are refused, and so is a flag count
  // that the data cannot hold.
  EXPECT_FALSE(load(Pack(2, 2, 0, 0)));
  EXPECT_FALSE(load(Pack(2, 1, 0, INT32_MAX)));
}

TEST(ParticleEmitControl, SwitchesAndClearsAheadOfItsTimes) {
  const auto control = MakeSchedule(100, 1000);
  const auto system = MakeSystem(1, {control});
  const struct {
    Time time;
    float frequency;
    ERepeatType repeat;
    bool begun, emits;
  } cases[] = {
      {99, 1, RT_CLAMP, false, false},  {100, 1, RT_CLAMP, true, true},   {999, 1, RT_CLAMP, true, true},
      {1000, 1, RT_CLAMP, true, false}, {5000, 1, RT_CLAMP, true, false}, {500, 2, RT_CLAMP, true, false},
      {1500, 1, RT_WRAP, true, true},   {1050, 1, RT_WRAP, false, false}, {1050, 1, RT_CYCLE, true, true}};
  for (const auto& [time, frequency, repeat, begun, emits] : cases) {
    SCOPED_TRACE(time);
    control->Frequency = frequency;
    control->Repeat = repeat;
    // Starting from the opposite state proves that the control wrote the flag. Before the first
    // time it also ends the particles' lives, which is why LeftLife drops from 5 to 0 there.
    system->IsEmitting = !emits;
    system->Particles[0].LeftLife = 5;
    EXPECT_EQ(control->ApplyControls(time), begun ? QV_S_OK : QV_S_FALSE);
    EXPECT_EQ(system->IsEmitting, emits);
    EXPECT_EQ(system->Particles[0].LeftLife, begun ? 5 : 0);
    // The time is kept scaled by the frequency but not wrapped, so 1050 stays 1050 under every
    // repeat type.
    EXPECT_EQ(control->LastCtrlTime, time * frequency);
  }
  // A time without a flag counts as off, whereas a schedule without times is undefined everywhere.
  control->Emit.clear();
  EXPECT_EQ(control->ApplyControls(500), QV_S_OK);
  EXPECT_FALSE(system->IsEmitting);
  control->Times.clear();
  EXPECT_EQ(control->ApplyControls(500), QV_S_FALSE);
  EXPECT_FALSE(control->IsDefinedAt(500));
}

TEST(ParticleEmitControl, TellsItsLatestSwitching) {
  const auto control = MakeSchedule(100, 1000);
  control->Frequency = 2;
  control->Priority = 3;
  EXPECT_FALSE(control->IsDefinedAt(49));
  EXPECT_TRUE(control->IsDefinedAt(50));
  // Takes best by value, so each question starts from its own rival activity and returns what the
  // control left in it.
  const auto ask = [&](Time time, CControl::Activity best) {
    const int answer = control->QueryLatestEvent(time, best);
    return std::tuple(answer, best.Start, best.End, best.Priority);
  };
  EXPECT_EQ(ask(49, {0, 0, 0}), std::tuple(0, 0, 0, 0));
  // At 600 the scaled time is 1200, so the latest switch is the one at 1000, reported as 500 after
  // dividing by the frequency. A later start beats a higher priority.
  EXPECT_EQ(ask(600, {0, 0, 9}), std::tuple(2, 500, 500, 3));
  // The rival's start is compared with the stored time 100, not with the reported 50. A start of
  // 101 therefore wins, and at 100 the tie goes to the strictly higher priority: 3 beats 2 but not
  // 3.
  EXPECT_EQ(ask(60, {101, 0, 0}), std::tuple(0, 101, 0, 0));
  EXPECT_EQ(ask(60, {100, 0, 3}), std::tuple(0, 100, 0, 3));
  EXPECT_EQ(ask(60, {100, 0, 2}), std::tuple(2, 50, 50, 3));
}

TEST(ParticleAtomControl, LoadsEveryLayout) {
  // The floats count up in stored order, so each value in the outline gives away the position it
  // was read from; DirRandomness is stored last.
  const auto now = LoadAndCompare<CParticleAtomControl>(
      ByteWriter() << Pack(2, 0, 2, 0, Floats(1, 27), 2, Floats(1, 6), 1, Floats(7, 10), 1, 0.5f));
  ASSERT_TRUE(now);
  EXPECT_TRUE(Outline::Of(*now).starts_with(
      "CParticleAtomControl Member{Gravity=1 GravityDir=2..4 Wind=5 WindDir=6..8 EmitRate=9 "
      "EmitterPos=10..12 "
      "EmitterSize=13..15 MaxSpeed=16..18 MinSpeed=19..21 DirRandomness=27 MaxLife=22 MinLife=23 MaxAngle=24 "
      "MinAngle=25 StartAngle=26 AccQuantity=0 LastCtrlTime=0ms LastIndex=0 "
      "Keys{#0{SizeKey=1..3 ColorKey=7..10 PosRateKey=0.5} #1{SizeKey=4..6}}} CControl"));

  const auto old =
      LoadControl<CParticleAtomControl>(Pack(DataLevels(), 2, 0, 1, 0, 77, Floats(1, 27), 0, 0, 0));
  ASSERT_TRUE(old);
  EXPECT_EQ(old->DirRandomness, 27);
  EXPECT_EQ(old->SizeKey, std::vector<Vector>(4));
}

TEST(ParticleAtomControl, AParticleWithoutRandomnessFollowsItsPath) {
  const auto control = MakeDynamics(1, 28);
  control->EmitterPos = {1, 0, 0};
  control->MinSpeed = control->MaxSpeed = {3, 4, 0};
  control->Gravity = 2;
  control->Wind = 0.5f;
  control->WindDir = {0, 1, 0};
  control->MinAngle = control->MaxAngle = 10;
  control->StartAngle = 5;
  control->PosRateKey = {0, 0.5f, 1};
  control->SizeKey = {{0, 0, 0}, {4, 8, 0}, {2, 2, 2}};
  control->ColorKey = {{1, 1, 1, 1}, {1, 0, 0, 1}, {0, 0, 0, 0}};
  const auto system = MakeSystem(1, {control});
  system->WorldRotate = {{0, 1, 0, -1, 0, 0, 0, 0, 1}};  // a quarter turn; the scale doesn't count
  system->WorldMatrix = ComposeScaledMatrix(system->WorldRotate, {10, 20, 30}, {2, 2, 2});
  const CParticle& particle = system->Particles[0];

  // From (10, 21, 30) at (-4, 3, 0) a step.
  EXPECT_EQ(AliveAt(*system, 7), 1);
  // EmitterWorldPos adds the offset (1, 0, 0) unturned, while the particle starts from the turned
  // offset (0, 1, 0).
  ExpectAt(system->EmitterWorldPos, {11, 20, 30});
  // In 7 ms the turned speed adds (-4, 3, 0), the wind 0.5 along y, and gravity takes 2 off z.
  ExpectAt(system->WorldXYZ[0], {6, 24.5f, 28});
  // 7 of 28 ms is a quarter of the life, halfway between the keys at 0 and 0.5.
  EXPECT_EQ(particle.Size, (Vector{2, 4, 0}));
  EXPECT_EQ(particle.Color, (CColor{1, 0.5f, 0.5f, 1}));

  EXPECT_EQ(AliveAt(*system, 21), 1);
  // Twice the time doubles the motion from speed and wind to (-8, 7), but z falls by 5 rather than
  // 4, since the pull grows with age.
  ExpectAt(system->WorldXYZ[0], {-2, 31.5f, 23});
  EXPECT_EQ(particle.Size, (Vector{3, 5, 1}));
  EXPECT_EQ(particle.Color, (CColor{0.5f, 0, 0, 0.5f}));
  // The start angle 5 plus 10 for each 7 ms.
  EXPECT_EQ(particle.Angle, 35);
  EXPECT_EQ(particle.AccGravity, 3.5f);

  // The life ends exactly at 28, and the freed slot is not refilled in the same call even though
  // more particles are due.
  EXPECT_EQ(AliveAt(*system, 28), 0);
  EXPECT_EQ(system->WorldXYZ[0], Vector());
  EXPECT_EQ(particle.Size, Vector());
  EXPECT_EQ(particle.TotalLife, 28);
}

// The seed gives 41, 18467, 6334, 26500, 19169, 15724, 11478, 29358, 26962, 24464, 5705, 28145, 23281.
TEST(ParticleAtomControl, DrawsInItsOrderAndKeepsAJitterForASecond) {
  // A rate of 0 keeps ApplyControls from emitting, so the draws come from the direct EmitParticles
  // call and the jitter alone.
  const auto control = MakeDynamics(0, 5000);
  control->Random = CRandom(1);
  control->MaxLife = 9000;
  control->EmitterSize = {100, 200, 300};
  control->MinSpeed = {};
  control->MaxSpeed = {100, 100, 100};
  control->MaxAngle = 100;
  control->DirRandomness = 1000.9f;
  EXPECT_EQ(control->EmitParticles(1), QV_E_BADFORMAT);
  const auto system = MakeSystem(1, {control});
  EXPECT_EQ(control->EmitParticles(0), QV_E_INVALIDARG);
  ASSERT_EQ(control->EmitParticles(9), QV_S_OK);

  const CParticle& particle = system->Particles[0];
  // Each draw modulo 100 is a percentage of the range: 41, 67 and 34 percent of 100, 200 and 300,
  // less half the size, give -9, 34 and -48. The next draw, 26500, gives 0 percent and so the
  // minimum life.
  ExpectAt(system->WorldXYZ[0], {-9, 34, -48});
  EXPECT_EQ(particle.TotalLife, 5000);
  // Three draws give the direction (69, 24, 78), whose squares add up to 11421. The next, 58
  // percent, sets the length between 0 and that of MaxSpeed, 100 times the root of 3.
  const Vector speed = Vector{69, 24, 78} * (58 * std::sqrt(3.0f / 11421));
  ExpectAt(particle.PointLinearSpeed, speed);
  EXPECT_FLOAT_EQ(particle.PointAngleChange, 62);

  // The randomness is cut to the whole number 1000, and 23281 modulo 1000 is 281, the size of the
  // jitter on each axis.
  const Vector jittered = speed + Vector{-281, -281, 281} * (1 / 1024.0f);
  for (const Time time : {1, 1023, 1024}) {
    AliveAt(*system, time);
    ExpectAt(particle.UpdatePointLinearSpeed, jittered);
  }
  AliveAt(*system, 1025);
  EXPECT_GT((particle.UpdatePointLinearSpeed - jittered).Length(), 0.01f);
  // Cut to a whole number this is 0, so the speed is left without jitter.
  control->DirRandomness = 0.5f;
  AliveAt(*system, 1026);
  EXPECT_EQ(particle.UpdatePointLinearSpeed, particle.PointLinearSpeed);
}

TEST(ParticleAtomControl, EmitsWhatIsDueAndHasRoom) {
  const auto control = MakeDynamics(0.5f, 1000);
  const auto system = MakeSystem(10, {control});
  // 3 ms at 0.5 make 1.5 particles; one is emitted and the half is carried over, to complete
  // another at time 4.
  EXPECT_EQ(AliveAt(*system, 3), 1);
  EXPECT_EQ(control->AccQuantity, 0.5f);
  EXPECT_EQ(AliveAt(*system, 4), 2);
  control->Frequency = 2;
  // Scaled time runs from 4 to 16, so 6 more are due. At 13 another 5 are due but only 2 fit.
  EXPECT_EQ(AliveAt(*system, 8), 8);
  EXPECT_EQ(AliveAt(*system, 13), 10);
  // Going back in time clears the system.
  EXPECT_EQ(AliveAt(*system, 12), 0);
  control->EmitRate = -1;
  EXPECT_EQ(AliveAt(*system, 20), 0);
  control->EmitRate = 1e30f;
  EXPECT_EQ(AliveAt(*system, 21), 10);
  // What finds no room is dropped rather than saved up, or a huge rate would keep refilling the
  // pool later.
  EXPECT_EQ(control->AccQuantity, 0);
}

TEST(ParticleAtomControl, TheNumberAliveSettlesAtRateTimesLifeAndARunRepeats) {
  const auto run = [] {
    const auto control = MakeDynamics(2.5f, 300);
    control->MaxLife = 500;
    control->Random = CRandom(7);
    const auto system = MakeSystem(2000, {MakeSchedule(0, 2000), control});
    for (Time time = 0; time < 2000; time += 5) {
      const int32_t alive = AliveAt(*system, time);
      // The longest life is 500, so from here on deaths balance births at about 2.5 * 400 = 1000
      // alive.
      if (time > 500) {
        EXPECT_NEAR(alive, 2.5 * 400, 35) << time;
      }
    }
    // Copied before the next call, which empties the system.
    const std::vector<Vector> positions(system->WorldXYZ.begin(), system->WorldXYZ.end());
    EXPECT_EQ(AliveAt(*system, 2500), 0);
    return positions;
  };
  EXPECT_EQ(run(), run());
}

TEST(ParticleAtomControl, EachCopyOfAnEffectPlaysAsItsOwn) {
  const auto system = MakeSystem(50, {MakeDynamics(1, 1000)});
  const CPointer<CParticles> systems[] = {system, CloneOf(*system), CloneOf(*system)};
  std::set<std::array<float, 3>> places;
  for (const CPointer<CParticles>& effect : systems) {
    // No schedule is attached, so the flag is set by hand.
    effect->IsEmitting = true;
    ASSERT_EQ(AliveAt(*effect, 50), 50);
    const auto [x, y, z] = effect->WorldXYZ[0];
    places.insert({x, y, z});
  }
  EXPECT_EQ(places.size(), 3u);
}

TEST(ParticleAtomControl, MakesThePoolOfALoadedSystemUnlessNothingBearsItOut) {
  const auto control = MakeDynamics(1, 100);
  const auto system = MakeSystem(0, {control});
  for (const auto& [quantity, result] : {std::pair(50, QV_S_OK), {10'000'000, QV_E_OUTOFMEMORY}}) {
    // Defer stands for a size that a loaded system has announced without making the list. The
    // second argument says whether the data bears the size out; when it doesn't, the control
    // reports lack of memory and leaves the live count at 5.
    system->Particles.Defer(quantity, result.Ok());
    system->WorldXYZ.Defer(quantity, result.Ok());
    EXPECT_EQ(control->ApplyControls(5), result);
    EXPECT_EQ(system->LiveQuantity, 5);
  }
}

TEST(ParticleLooks, FollowTheirKeysWhateverTheLists) {
  const struct {
    std::vector<float> positions, sizes;
    float life, size;
  } cases[] = {{{0, 0.5f, 1}, {1, 3, 9}, 0.5f, 3},
               {{0.5f, 0.6f}, {1, 3, 9}, 0, 1},
               {{0.5f, 0.6f}, {1, 3, 9}, 1, 9},
               {{0, 0, 0, 0}, {5, 3, 9, 9}, 0.5f, 7},
               {{0, 1, 0, 1}, {0, 4, 8, 80}, 0.25f, 1},
               {{0, 0.5f, 1}, {1, 3}, 0.75f, 3},
               {{0}, {6}, 0.5f, 6},
               {{}, {}, 0.5f, 0}};
  for (const auto& [positions, sizes, life, size] : cases) {
    CParticleLooks looks{{}, {}, positions};
    for (const float x : sizes) looks.SizeKey.push_back({x, 0, 0});
    EXPECT_EQ(looks.SizeAtLife(life).x, size) << life;
  }

  CParticleLooks many{{}, {}, {}};
  // Multiples of 1/1024 and squares up to 1024 * 1024 are exact in float, so the results can be
  // compared for equality. Midway between i * i and the next square is i * i + i + 0.5.
  for (float i = 0; i <= 1024; ++i) {
    many.PosRateKey.push_back(i / 1024);
    many.ColorKey.push_back({i * i, 0, 0, 0});
  }
  for (float i = 0; i < 1024; ++i) {
    ASSERT_EQ(many.ColorAtLife(i / 1024).r, i * i);
    ASSERT_EQ(many.ColorAtLife((i + 0.5f) / 1024).r, i * i + i + 0.5f);
  }
}

TEST(ParticleAtomControl, StandsAnyNumberInAnyField) {
  using Limits = std::numeric_limits<float>;
  for (const float odd : {Limits::quiet_NaN(), Limits::infinity(), -Limits::max(), 3e9f, 0.f}) {
    for (int field = 0; field < 27; ++field) {
      // Replaces one of the 27 floats with the odd number and leaves the others at their usual
      // values.
      const Bytes fields = Pack(Floats(1, field), odd, Floats(field + 2, 27));
      const auto control =
          LoadControl<CParticleAtomControl>(Pack(DataLevels(), 2, 0, 2, 0, fields, 0, 0, 2, odd, 1.f));
      const auto system = MakeSystem(8, {control});
      // With 8 particles but 5 positions, the shorter list has to limit the live count.
      ASSERT_EQ(system->ResizeWorldXYZ(5), QV_S_OK);
      // The step from INT32_MIN to INT32_MAX is larger than a 32-bit time difference can hold.
      for (const Time time : {0, 3, INT32_MIN, INT32_MAX}) EXPECT_LE(AliveAt(*system, time), 5);
    }
  }
}

}  // namespace
}  // namespace QV::Testing
