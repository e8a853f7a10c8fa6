#include <benchmark/benchmark.h>

#include "engine/controls/particle/particle_atom_control.h"
#include "tests/engine/controls/particle/particle_system.h"

namespace QV {
namespace {

constexpr Time FRAME = 16;

// A full pool of all ages, in which each frame ends and emits one particle in a hundred.
void StepParticles(benchmark::State& state) {
  const auto quantity = static_cast<int32_t>(state.range(0));
  const auto control = MakeObject<CParticleAtomControl>();
  control->Random = CRandom(1);
  control->EmitRate = static_cast<float>(quantity) / 1000;
  control->MinLife = 1000;
  control->MaxLife = 2200;
  control->Gravity = control->Wind = control->MaxAngle = 1;
  control->DirRandomness = 100;
  control->PosRateKey = {0, 0.2f, 0.7f, 1};
  const auto system = Testing::MakeSystem(quantity, {control});
  Time time = 0;
  while (time < 8000) static_cast<void>(system->ApplyControls(time += FRAME));
  for (auto _ : state) benchmark::DoNotOptimize(system->ApplyControls(time += FRAME));
  state.counters["alive"] = system->LiveQuantity;
  state.SetItemsProcessed(state.iterations() * quantity);
}
BENCHMARK(StepParticles)->Arg(10'100)->Arg(101'000)->Arg(404'000)->Unit(benchmark::kMillisecond);

// The machine's limit: a plain copy of as many bytes.
void CopyParticles(benchmark::State& state) {
  const auto bytes = static_cast<size_t>(state.range(0)) * (sizeof(CParticle) + sizeof(CVector3<float>));
  std::vector<char> from(bytes, 1), to(bytes);
  for (auto _ : state) {
    to = from;
    benchmark::DoNotOptimize(to.data());
    benchmark::ClobberMemory();
  }
}
BENCHMARK(CopyParticles)->Arg(101'000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV
