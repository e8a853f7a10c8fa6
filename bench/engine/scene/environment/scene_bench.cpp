/*
 * Times loading, saving and light evaluation for scenes of 200,000 objects. Half are always plain
 * nodes, and the benchmark's argument chooses the other half, so the cost of lights or materials
 * shows as the difference from nodes alone. MakeScene builds the scene outside the timed loops,
 * and loading goes through MeasureLoad, which leaves the release of the objects out.
 */
#include <benchmark/benchmark.h>

#include "bench/engine/core/load_bench.h"
#include "engine/core/core_classes.h"
#include "engine/core/spatial/node.h"
#include "engine/scene/environment/light.h"
#include "engine/scene/materials/standard_material.h"
#include "engine/scene/materials/textures.h"
#include "engine/scene/scene_classes.h"
#include "tests/engine/core/content.h"

namespace QV {
namespace {

using namespace Testing;

constexpr int64_t OBJECT_COUNT = 200'000;

template <typename T>
void AddObjects(CNode& parent, int64_t count) {
  for (int64_t i = 0; i < count; ++i) static_cast<void>(parent.AddChild(MakeObject<T>()));
}

// Gives each child a material of its own, with one of a few textures.
void AddMaterials(CNode& parent) {
  // Shared, not copied: with 100,000 children each of the hundred textures serves 1000 materials.
  std::vector<CPointer<CTextureMap>> textures(100);
  for (CPointer<CTextureMap>& texture : textures) texture = MakeObject<CTextureMap>();
  size_t i = 0;
  for (const CPointer<CSpatial>& child : parent.Children) {
    const auto material = MakeObject<CStandardMaterial>();
    // Goes round the textures in turn, so child 250 gets number 50.
    material->Texture[TT_Diffuse] = textures[i++ % textures.size()];
    child->SubObject = material;
  }
}

// What half of the objects are; the others are nodes. Nodes alone are the yardstick.
enum OtherHalf { Nodes, Lights, Materials };

CPointer<CNode> MakeScene(int64_t otherHalf) {
  // Registered here so that whichever benchmark runs first has the classes before it saves or
  // loads.
  RegisterCoreClasses();
  RegisterSceneObjectClasses();
  auto root = MakeObject<CNode>();
  AddObjects<CNode>(*root, OBJECT_COUNT / 2);
  if (otherHalf == Nodes) AddObjects<CNode>(*root, OBJECT_COUNT / 2);
  if (otherHalf == Lights) AddObjects<CSpotLight>(*root, OBJECT_COUNT / 2);
  // Adds no children, but hangs one material on each node already there, so the total is again
  // 200,000. The textures and the root aren't counted.
  if (otherHalf == Materials) AddMaterials(*root);
  return root;
}

void LoadScene(benchmark::State& state) {
  const Bytes file = SaveRoot(MakeScene(state.range(0)));
  MeasureLoad(state, file);
  state.SetItemsProcessed(state.iterations() * OBJECT_COUNT);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(file.size()));
}
// The range includes both ends and follows the order of the enum, so Materials must stay last for
// all kinds to run.
BENCHMARK(LoadScene)->DenseRange(Nodes, Materials)->Unit(benchmark::kMillisecond);

void SaveScene(benchmark::State& state) {
  const CPointer<CNode> root = MakeScene(state.range(0));
  CStream stream;
  static_cast<void>(stream.AddRoot(root));
  size_t size = 0;
  // Every pass makes new bytes, whose allocation is timed; only their size is kept for the report.
  for (auto _ : state) size = Save(stream).size();
  state.SetItemsProcessed(state.iterations() * OBJECT_COUNT);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(size));
}
BENCHMARK(SaveScene)->DenseRange(Nodes, Materials)->Unit(benchmark::kMillisecond);

void EvaluateLights(benchmark::State& state) {
  const CPointer<CNode> root = MakeScene(Lights);
  for (auto _ : state) {
    // The children include the 100,000 plain nodes, so their calls are in the time too, though
    // only the lights are counted below.
    for (const CPointer<CSpatial>& light : root->Children) static_cast<void>(light->ApplyControls(0));
  }
  state.SetItemsProcessed(state.iterations() * OBJECT_COUNT / 2);
}
BENCHMARK(EvaluateLights)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace QV

BENCHMARK_MAIN();
