#include <benchmark/benchmark.h>

#include <algorithm>

#include "bench/engine/core/load_bench.h"
#include "engine/controls/deform/deform_classes.h"
#include "engine/core/core_classes.h"
#include "tests/engine/controls/deform/character.h"

namespace QV {
namespace {

using namespace Testing;

constexpr size_t VERTICES = 100'000;
constexpr size_t BONES = 100;

// The limit for all that follows.
void CopyVertices(benchmark::State& state) {
  const Points from(VERTICES, {1, 2, 3});
  Points to(VERTICES);
  for (auto _ : state) {
    std::ranges::copy(from, to.begin());
    benchmark::DoNotOptimize(to.data());
    benchmark::ClobberMemory();
  }
  state.SetItemsProcessed(state.iterations() * VERTICES);
}
BENCHMARK(CopyVertices);

// One control alone, which works on what it left the time before.
void MeasureControl(benchmark::State& state, CTriMesh& mesh, CControl& control, bool inWorld = false) {
  static_cast<void>(mesh.ApplyControls(0));
  for (auto _ : state) {
    mesh.WorldXYZUpdated = inWorld;
    if (control.ApplyControls(500) != QV_S_OK) state.SkipWithError("nothing done");
  }
  state.SetItemsProcessed(state.iterations() * VERTICES);
}

// The fewest and the most weights of a vertex.
void Skin(benchmark::State& state) {
  const Character character(VERTICES, BONES, state.range(0), state.range(1));
  MeasureControl(state, *character.Mesh, *character.Skin);
}
BENCHMARK(Skin)->Args({4, 4})->Args({1, 1})->Args({1, 4})->Args({8, 8});

void Lattice(benchmark::State& state) {
  const auto mesh = MakeMesh(Points(VERTICES, {0.25f, 0, 0.5f}));
  const auto lattice = MakeObject<CFFDData>();
  MeasureControl(state, *mesh, *BindToLattice(*mesh, *lattice));
}
BENCHMARK(Lattice);

// In the mesh's own space, and in the world.
void Morph(benchmark::State& state) {
  const Character character(VERTICES, 1, 0, 0, 1);
  MeasureControl(state, *character.Mesh, *character.Mesh->Controls, state.range(0));
}
BENCHMARK(Morph)->Arg(false)->Arg(true);

// Ten morphs, the skin and new normals.
void DeformCharacter(benchmark::State& state) {
  Character character(50'000, BONES, 4, 4, 10);
  character.MoveBones();
  for (auto _ : state) benchmark::DoNotOptimize(character.Mesh->ApplyControls(500));
}
BENCHMARK(DeformCharacter)->Unit(benchmark::kMillisecond);

void LoadSkin(benchmark::State& state) {
  RegisterCoreClasses();
  RegisterDeformClasses();
  const Character character(VERTICES, BONES, 4, 4);
  MeasureLoad(state, SaveRoot(character.Skin));
  state.SetItemsProcessed(state.iterations() * VERTICES);
}
BENCHMARK(LoadSkin)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV
